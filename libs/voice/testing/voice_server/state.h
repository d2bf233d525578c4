#pragma once

#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "net/alarm.h"
#include "net/connection.h"
#include "net/udp.h"
#include "net/websocket.h"
#include "voice/e2ee/decryptor.h"
#include "voice/testing/voice_server.h"
#include "voice/testing/voice_server/group.h"
#include "voice/testing/weather.h"
#include "voice/transport/crypto.h"

// What the files of the voice server share. All of it lives on the server's thread.
namespace voice::testing::server {

enum CloseCode : uint16_t {
  UNKNOWN_OPCODE = 4001,
  BAD_PAYLOAD = 4002,
  NOT_AUTHENTICATED = 4003,
  AUTHENTICATION_FAILED = 4004,
  ALREADY_AUTHENTICATED = 4005,
  SESSION_INVALID = 4006,
  SESSION_TIMED_OUT = 4009,
  UNKNOWN_PROTOCOL = 4012,
  DISCONNECTED = 4014,
  SERVER_CRASHED = 4015,
  UNKNOWN_MODE = 4016,
  END_TO_END_REQUIRED = 4017,
};

// What a client did wrong.
struct Complaint {
  std::string text;
  uint16_t code = BAD_PAYLOAD;
};
using Verdict = Result<void, Complaint>;

inline std::unexpected<Complaint> wrong(std::string text, uint16_t code = BAD_PAYLOAD) {
  return std::unexpected(Complaint{std::move(text), code});
}

struct Ticket {
  uint64_t server = 0, group = 0;
  UserId user = 0;
  std::string session_id;
  bool is_dismissed = false;
};

struct Knobs {
  std::optional<Weather> weather[2];  // by way
  std::chrono::milliseconds signal_delay{};
  bool spoils_next_commit = false;
};

// What has reached the server on one SSRC.
struct Arrivals {
  int64_t first = 0, highest = 0, received = 0;  // sequence numbers, extended
  int64_t expected_at_report = 0, received_at_report = 0;
};

struct Room;

// One user's connection to one room. It outlives a socket that is cut.
struct Client : std::enable_shared_from_this<Client> {
  struct Kept {
    uint16_t sequence;
    net::SocketMessage message;
  };

  bool has_ssrc(uint32_t ssrc) const { return ssrc == audio_ssrc || ssrc == video_ssrc || ssrc == rtx_ssrc; }

  Room* room = nullptr;  // null: has left
  UserId user = 0;
  std::string token;
  uint32_t audio_ssrc = 0, video_ssrc = 0, rtx_ssrc = 0;

  std::shared_ptr<net::WebSocket> socket;  // null: cut
  int cuts = 0;
  uint64_t signals_sent = 0;
  std::deque<Kept> unacknowledged;
  int signals_held = 0;  // by the knob
  Time last_signal_due;
  json::Value last_speaking, last_video;
  bool has_said_speaking = false, has_sounded = false;
  int heartbeats = 0;

  std::optional<net::UdpAddress> address;
  std::optional<transport::Cipher> cipher;  // from op 4 on, and only then do the others know of it
  e2ee::ReplayWindow counters;
  Route routes[2];  // by way
  Arrivals video;
  uint16_t transport_sequence = 0, padding_sequence = 0;
  std::vector<bool> was_let_through = std::vector<bool>(1 << 16);  // by transport sequence
};

using RoomId = std::pair<uint64_t, uint64_t>;  // server and group: the channels of a guild share its server id

struct Room {
  std::vector<Client*> others(const Client&) const;  // those who have their key

  RoomId id;
  uint64_t server = 0;
  std::map<UserId, std::shared_ptr<Client>> clients;
  std::optional<GroupKeeper> group;  // none: a plain call
};

struct State {
  void at(Time, std::function<void()>);
  void at(Time, Client&, std::function<void(Client&)>);  // unless it has left by then
  void apply_weather(Client&);

  std::map<std::string, Ticket> tickets;  // by token
  std::map<RoomId, Room> rooms;
  std::map<net::UdpAddress, Client*> addresses;
  uint32_t last_ssrc = 1000;

  std::map<UserId, Knobs> knobs;
  bool is_plain = false;
  std::chrono::milliseconds heartbeat_interval{13750}, patience{1000};
  std::function<void(const Tapped&)> tap;
  ServerCounts counts;
  std::vector<std::string> complaints;

  net::Listener listener;
  net::UdpSocket udp = net::UdpSocket::bind({net::LOOPBACK, 0}).value();
  std::multimap<Time, std::function<void()>> agenda;
  net::Alarm alarm;
};

// signals.cpp
net::Task<> talk(std::shared_ptr<State>, net::Connection);
void cut(State&, Client&, std::optional<uint16_t> code);  // it may resume
void remove(State&, Client&, std::optional<uint16_t> code);
void complain(State&, Client&, const Complaint&);  // and removes it

// media.cpp
void take_datagram(State&, const net::Datagram&);
void report_every_second(State&, Client&);

}
