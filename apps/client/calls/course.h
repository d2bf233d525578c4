#pragma once

#include <chrono>
#include <cstdint>
#include <optional>
#include <string>
#include <variant>
#include <vector>

#include "discord/model/snowflake.h"

// The state machine of a call, as a function that knows neither clock nor App: it turns a state and an event into a new
// state and a list of actions. It compares the seat that the user wants with the one that the gateway last reported,
// and asks again as long as they differ.
namespace voice_call::course {

using discord::model::Snowflake;
using Time = std::chrono::steady_clock::time_point;

// The account's place in a voice channel. Without a channel: it has none in that server, or in any conversation if
// there is no server either.
struct Seat {
  std::optional<Snowflake> guild, channel;
  bool operator==(const Seat&) const = default;
};

struct VoiceServer {
  std::string token, endpoint;
  bool operator==(const VoiceServer&) const = default;
};

// What the user wants.
struct Wish {
  Seat seat;
  bool was_granted = false;    // before that, all that the gateway reports is older than the wish
  bool was_connected = false;  // from then on, reconnecting never gives up by itself
  bool is_moving = false;      // somebody has moved the account, and the new voice server isn't known yet
  size_t failures = 0;         // since the connection last held for a while

  std::optional<Time> woken_at;  // the computer slept, and somebody else may have opened it since
};

// What the gateway last reported of this client's seat. There is at most one, but the servers report independently: for
// a moment there may seem to be two.
struct Told {
  std::vector<Seat> seats;
  bool is_elsewhere = false;  // another client of the account has one
  Time at;
  std::optional<VoiceServer> server;  // named only once, after a join
  std::vector<Seat> asked;            // what this client has asked for without an answer yet, oldest first
  std::vector<Seat> strays;           // asked for on an earlier connection or call: the answer is lost or late
  Time asked_at;
};

// The line to the voice server.
struct NoLine {};
struct Pause {           // before joining
  std::string reason{};  // why it joins again; empty: it is the first time
  Time until;
  std::optional<uint64_t> unheard;  // the open question of a action::HearAll; none: all is heard
};
struct Leaving {  // in order to join again: only then does the service name a server
  Time since;
};
struct Joining {
  Time since;
};
struct Connecting {
  uint64_t attempt;
  Time since;
};
struct Connected {
  uint64_t attempt;
  Time since;
  std::optional<uint64_t> unheard = {};  // as in Pause: older answers may still come
};
struct SentAway {  // by the voice server, which also does so on a move: the gateway will say which it was
  std::string reason;
  Time until;
  bool has_left = false;  // the gateway has confirmed it, but not yet said why
};
using Line = std::variant<NoLine, Pause, Leaving, Joining, Connecting, Connected, SentAway>;

struct Gateway {
  bool is_away = false;  // nobody hears what is sent
  uint64_t returns = 0;  // counted, as it may go and return between two events
  std::string session;
  bool operator==(const Gateway&) const = default;
};

struct State {
  std::optional<Wish> wish;
  Told told;
  Line line;

  Gateway gateway;
  std::vector<std::string> lost_sessions;  // this client's earlier sessions of the gateway
  Time gateway_lost_at, gateway_checked_at;
  uint64_t last_number = 0;  // of attempts and questions
};

namespace event {

struct Join {
  Seat seat;
};
struct Leave {};  // for good
struct SeatTold {
  Seat seat;
  std::string session;           // of the client that has the seat; empty: this one
  bool is_at_beginning = false;  // from a list of everybody's seats: what we know of our own is newer
};
struct ServerNamed {
  std::optional<Snowflake> guild;
  VoiceServer server;
};
struct AllHeard {
  uint64_t question;
};
struct LineStands {
  uint64_t attempt;
};
struct LineEnded {
  uint64_t attempt;
  std::string reason;
  bool is_sent_away = false;
};
struct Woken {};  // the computer slept
struct TimePassed {};

}

using Event = std::variant<event::Join, event::Leave, Gateway, event::SeatTold, event::ServerNamed, event::AllHeard,
                           event::LineStands, event::LineEnded, event::Woken, event::TimePassed>;

// What the caller has to do.
namespace action {

struct Ask {
  Seat seat;
};
struct Connect {
  uint64_t attempt;
  VoiceServer server;
};
struct Disconnect {};  // for now: the call goes on
struct CheckGateway {};
struct HearAll {  // answered by an event::AllHeard, at the latest after `longest`
  uint64_t question;
  std::chrono::seconds longest;
};
// The seat is certain again, and the gateway may have missed a mute. Or the seat has become uncertain: reporting a mute
// now would take it back.
struct KeepSeat {};
struct FollowMove {  // somebody has moved the account
  Snowflake channel;
};
struct End {
  enum Why : uint8_t { Removed, JoinedElsewhere, SentAway, GaveUp, Slept } why;
  std::string reason;
};

}

using Action = std::variant<action::Ask, action::Connect, action::Disconnect, action::CheckGateway, action::HearAll,
                            action::KeepSeat, action::FollowMove, action::End>;

struct Step {
  State state;
  std::vector<Action> actions;
  std::optional<Time> wake_at;  // when to go on even if nothing happens
};

bool has_wanted_seat(const State&);  // as far as the gateway has reported

Step next(State, const Event&, Time now);

}
