#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "voice/session/connection.h"

namespace voice::testing {

// A connection whose server is the test, on a made clock. We are user 1 in channel 500.
class ScriptedConnection : private Wires {
 public:
  static constexpr UserId OWN = 1;
  static constexpr uint64_t GROUP = 500;
  static constexpr transport::Key KEY{7};

  struct Recorder : Track {
    void flow(Line&, Flow flow, Time) override { flows.push_back(flow); }
    void peer(Line&, const Peer& peer, Time) override { peers.push_back(peer); }
    void packet(Line&, const Rtp& packet, Time) override { packets.push_back(packet); }
    void rtcp(Line&, std::string_view compound, Time) override { compounds.emplace_back(compound); }
    void tick(Line&, Time) override { ++ticks; }

    std::vector<Flow> flows;
    std::vector<Peer> peers;
    std::vector<Rtp> packets;
    std::vector<std::string> compounds;
    int ticks = 0;
  };

  // Its socket has opened.
  explicit ScriptedConnection(Role = Role::Call, bool is_custom_server = false, Tracks more = {});

  // The server's steps, in their order. `changes` are members of "d" that replace the right ones, as JSON.
  void hello();
  void ready(std::string_view changes = "{}");
  void answer_discovery();
  void describe(std::string_view changes = "{}");
  void set_up(std::string_view description_changes = "{}");  // all four

  void say(int op, std::string_view payload);
  void say_binary(int op, std::string_view payload);
  void run(Time::duration);

  std::vector<json::Value> said(int op) const;  // the "d" of each
  std::vector<std::string> said_binary(int op) const;
  std::string told() const;  // the events without pings: "connecting, discovering, +2, connected"
  std::string ended() const { return connection->ended() ? connection->ended()->text : ""; }

  Time now{std::chrono::hours(1)};
  bool answers_heartbeats = true, answers_keepalives = true, is_network_down = false;
  int sockets_wanted = 0;
  std::vector<signaling::Signal> signals;
  std::vector<std::string> datagrams;
  std::vector<VoiceEvent> events;
  const std::shared_ptr<Recorder> track = std::make_shared<Recorder>();
  CallStatus status;
  std::optional<Connection> connection;

 private:
  void open_socket(bool) override { ++sockets_wanted; }
  void send_signal(signaling::Signal signal) override { signals.push_back(std::move(signal)); }
  Udp open_udp(const net::UdpAddress&) override { return Udp::Open; }
  bool send_datagram(std::string_view) override;
  std::function<void()> waker() override {
    return [] {};
  }
  void say(int op, json::Value payload, std::string_view changes);

  uint16_t sequence_ = 0;
};

}
