#pragma once

#include <chrono>
#include <cstdint>
#include <optional>
#include <string>
#include <variant>
#include <vector>

#include "discord/model/snowflake.h"

// The state machine of a call, as a function that knows neither clock nor App: what happens leads to a new state and to
// what is to be done. It compares the seat that the user wants with the one that the gateway last told, and as long as
// they differ it asks again.
namespace voice_call::course {

using discord::model::Snowflake;
using Time = std::chrono::steady_clock::time_point;

// A seat of the account, or none in that server (in no conversation, without a server).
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
  bool was_granted = false;    // until then, all that the gateway tells is older than the wish
  bool was_connected = false;  // who was in the call is brought back as long as they stay
  bool is_moving = false;      // somebody has moved the account, and no server was named since
  size_t failures = 0;         // since the call last stood for a while

  std::optional<Time> woken_at;  // the computer slept, and its user may have left it open
};

// What the gateway told last of this client's seat. There is one at most, but each server tells in its own time: for a
// moment there may seem to be two.
struct Told {
  std::vector<Seat> seats;
  bool is_elsewhere = false;  // another client of the account has one
  Time at;
  std::optional<VoiceServer> server;  // it is named once, to whoever comes in
  std::vector<Seat> asked;            // by this client since, the oldest first, and not answered yet
  std::vector<Seat> strays;           // asked on an earlier connection or for an earlier call: swallowed, or late
  Time asked_at;
};

// The line to the voice server.
struct NoLine {};
struct Pause {           // before joining
  std::string reason{};  // why it joins anew; empty: it is the first time
  Time until;
  std::optional<uint64_t> unheard;  // the question whether the gateway has told all; none: it has
};
struct Leaving {  // in order to join anew: only then does the service name a server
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
  std::optional<uint64_t> unheard = {};  // a question like that of a Pause, as older answers may still come
};
struct SentAway {  // by the voice server, also when the account was moved: the gateway will tell which it is
  std::string reason;
  Time until;
  bool has_left = false;  // so the gateway has told, but not yet why
};
using Line = std::variant<NoLine, Pause, Leaving, Joining, Connecting, Connected, SentAway>;

struct Gateway {
  bool is_away = false;  // nobody hears what is sent
  uint64_t returns = 0;  // it may go and return between two looks
  std::string session;
  bool operator==(const Gateway&) const = default;
};

struct State {
  std::optional<Wish> wish;
  Told told;
  Line line;

  Gateway gateway;
  std::vector<std::string> lost_sessions;  // of the gateway with this client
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
  std::string session;           // whose seat it is; empty: this client's
  bool is_at_beginning = false;  // so it was when the gateway's session began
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

// What is to be done, in this order.
namespace deed {

struct Ask {
  Seat seat;
};
struct Connect {
  uint64_t attempt;
  VoiceServer server;
};
struct Disconnect {};  // for now: the call goes on
struct CheckGateway {};
struct HearAll {  // an event::AllHeard answers it, also when that takes too long
  uint64_t question;
  std::chrono::seconds longest;
};
// The seat is certain again, but the gateway may have missed what was muted. Or it isn't any more: whoever told of
// muting then would take the seat back.
struct KeepSeat {};
struct FollowMove {  // somebody has moved the account
  Snowflake channel;
};
struct End {
  enum Why : uint8_t { Removed, JoinedElsewhere, SentAway, GaveUp, Slept } why;
  std::string reason;
};

}

using Deed = std::variant<deed::Ask, deed::Connect, deed::Disconnect, deed::CheckGateway, deed::HearAll, deed::KeepSeat,
                          deed::FollowMove, deed::End>;

struct Step {
  State state;
  std::vector<Deed> deeds;
  std::optional<Time> wake_at;  // when time alone leads on
};

bool has_wanted_seat(const State&);  // as far as the gateway has told

Step next(State, const Event&, Time now);

}
