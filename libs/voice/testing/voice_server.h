#pragma once

#include <chrono>
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace voice::testing {

struct Weather;

struct Admission {
  std::string token, endpoint;  // "ws://127.0.0.1:port"
};

// An RTP packet of a client as the server sees it: opened, but still encrypted end to end.
struct Tapped {
  uint64_t server = 0, user = 0;
  uint8_t type = 0;
  bool marker = false;
  uint32_t ssrc = 0;
  std::string_view payload;
};

// Since the start, over all rooms.
struct ServerCounts {
  uint64_t identified = 0, resumed = 0, left = 0, heartbeats = 0, sink_wants = 0;
  uint64_t key_packages = 0, proposals = 0, commits = 0, late_commits = 0, refused_commits = 0;
  uint64_t transitions = 0, transitions_timed_out = 0, groups_forgotten = 0;
  uint64_t discoveries = 0, keepalives = 0, audio_packets = 0, video_packets = 0, resent_packets = 0;
  uint64_t forwarded = 0, lost = 0;  // lost: to the weather
  uint64_t nacks = 0, picture_losses = 0, receiver_reports = 0, transport_feedbacks = 0, sender_reports = 0;
  std::chrono::microseconds last_rekey{};  // from the proposals to the transition's execution
};

// A strict voice server on 127.0.0.1, with a thread of its own. Any thread may call. A room is known by its server id
// and its group; a knob concerns all connections of its user, later ones too.
class VoiceServer {
 public:
  enum Way : uint8_t { Up, Down };  // Up: from the user to the server
  static constexpr uint64_t EVERYBODY = 0;

  VoiceServer();
  ~VoiceServer();
  VoiceServer(const VoiceServer&) = delete;
  VoiceServer& operator=(const VoiceServer&) = delete;

  std::string address() const;  // "http://127.0.0.1:port": a base address under which the endpoint is trusted

  // `group`: the channel of a call; of a stream, its server id less one.
  Admission admit(uint64_t server, uint64_t group, uint64_t user, std::string session_id);
  void dismiss(uint64_t server, uint64_t user);  // closes with 4014

  void set_weather(uint64_t user, Way, const Weather&);          // EVERYBODY: those who have none of their own
  void cut(uint64_t user, std::optional<uint16_t> code = {});    // none: no close code. As after 4015, one may resume
  void spoil_next_commit(uint64_t user);                         // the next op 29 or 30 to them arrives damaged
  void delay_signals(uint64_t user, std::chrono::milliseconds);  // from the server to them, in order
  void set_plain(bool is_plain = true);                          // new rooms have no end-to-end encryption
  void set_heartbeat(std::chrono::milliseconds interval);        // told to new connections
  void set_patience(std::chrono::milliseconds);  // for op 5 after the first sound, which may overtake it
  void tap(std::function<void(const Tapped&)>);  // called on the server's thread

  ServerCounts counts() const;
  std::vector<std::string> complaints() const;  // what clients did wrong

 private:
  std::unique_ptr<struct ServerThread> thread_;
};

}
