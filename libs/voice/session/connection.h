#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/json/value.h"
#include "voice/session/call_status.h"
#include "voice/session/dave_call_state.h"
#include "voice/session/media_path.h"
#include "voice/session/track.h"
#include "voice/session/wires.h"
#include "voice/signaling/heartbeat.h"
#include "voice/transport/crypto.h"

namespace voice {

using Tracks = std::vector<std::shared_ptr<Track>>;

// Speaks to one voice server, for a call, a sent stream and a watched one alike. Like its tracks it owns no socket and
// reads no clock: it is told what happens, and acts through its wires.
class Connection final : public Line {
 public:
  struct Setup {
    Role role = Role::Call;
    Login login;
    bool is_custom_server = false;
    std::shared_ptr<const mls::SigningKey> signing_key;
    Tracks tracks;
  };

  Connection(Setup, Wires&, CallStatus&);
  ~Connection() override;

  void start(Time);

  // These report what happens. After the end they do nothing.
  void socket_opened(Time);
  void socket_closed(std::optional<uint16_t> code);  // none: cut off
  void receive_signal(const signaling::Signal&, Time);
  void receive_datagram(std::string_view, Time);
  void advance(Time);  // at next_due()
  void wake(Time);     // after the waker

  Time next_due();
  const std::optional<Failure>& ended() const { return ended_; }

  Ssrcs own() override { return ssrcs_; }
  void send(const Rtp&, const char* failure) override;
  void send_rtcp(std::string_view compound, const char* failure) override;
  Result<std::string> encrypt(Media, std::string_view frame) override;
  Result<std::string> decrypt(UserId, Media, std::string_view frame) override;
  void say_speaking(uint8_t flags) override;
  void say_video(std::optional<VideoFormat>) override;
  void say_wants() override;
  void report(VoiceEvent) override;
  void end(std::string why) override;
  std::function<void()> waker() override { return wires_.waker(); }

 private:
  using Step = Result<void, Failure>;

  // A key package or commit that a dying socket swallowed would leave the whole room waiting: a resume repeats them.
  struct Unconfirmed {
    signaling::Signal signal;
    uint64_t after_heartbeat;  // the answer to a later heartbeat shows that the signal has arrived
  };

  // What was sent on one SSRC.
  struct Sent {
    uint32_t timestamp = 0;  // of the newest frame
    Time at;                 // when its first packet was sent
    uint32_t packets = 0, bytes = 0;
    Time next_report_at;
  };

  // connection.cpp
  void fail(Failure);
  void end_on(const Step&);
  void say(signaling::Signal);
  void keep_until_confirmed(const signaling::Signal&);
  void send_sealed(const Result<std::string>&, const char* failure);
  void resume_or_end(Failure);
  void update_flow();
  void tick();
  void beat();
  void report_on_sent();
  const char* timeout_message() const;

  // connection_signals.cpp
  Step take_signal(const signaling::Signal&);
  Step take_text(signaling::Op, const json::Value&);
  Step take_binary(signaling::Op, std::string_view);
  Step take_hello(const json::Value&);
  void take_heartbeat_ack(const json::Value&);
  Step take_ready(const json::Value&);
  Step take_session_description(const json::Value&);
  Step take_resumed();
  Step take_codec_update(const json::Value&);
  Step take_clients_connect(const json::Value&);
  Step take_client_disconnect(const json::Value&);
  Step take_speaking(const json::Value&);
  Step take_video(const json::Value&);
  Step take_prepare_transition(const json::Value&);
  Step take_execute_transition(const json::Value&);
  Step take_prepare_epoch(const json::Value&);
  void tell_tracks(const Peer&);
  void wait_for_keys(std::chrono::seconds);

  static constexpr std::chrono::seconds PATIENCE_TO_JOIN{90}, PATIENCE_TO_RECOVER{30}, PATIENCE_FOR_ANSWER{5};

  const Role role_;
  const bool is_custom_server_;
  Login login_;
  Wires& wires_;
  CallStatus& status_;
  Time now_;  // of what is being handled
  std::optional<Failure> ended_;

  bool has_socket_ = false, is_resuming_ = false;
  int resumes_in_a_row_ = 0;
  std::vector<signaling::Signal> unsent_;  // said while there was no socket
  std::vector<Unconfirmed> unconfirmed_;
  std::optional<VideoFormat> shown_video_;
  int64_t seq_ack_ = -1;
  signaling::Heartbeat heartbeat_;

  Ssrcs ssrcs_;
  MediaPath path_;
  std::optional<transport::Cipher> cipher_;
  std::map<uint32_t, Sent> sent_;  // by SSRC
  Time described_at_;
  uint64_t refused_datagrams_ = 0, refused_frames_ = 0;
  DaveCallState dave_;
  std::vector<UserId> told_key_holders_;

  std::optional<Time> deadline_;  // for media to flow
  Time next_tick_;
  Flow flow_ = Flow::Stopped;
  const Tracks tracks_;
};

}
