#pragma once

#include <chrono>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/json/value.h"
#include "base/result.h"
#include "net/udp.h"
#include "voice/session/track.h"
#include "voice/transport/crypto.h"

// What client and voice server say to each other: version 8, with end-to-end encryption (DAVE).
// They hold tokens and keys: none of them is ever logged.
namespace voice::signaling {

enum class Op : uint64_t {
  Identify = 0,
  SelectProtocol = 1,
  Ready = 2,
  Heartbeat = 3,
  SessionDescription = 4,
  Speaking = 5,
  HeartbeatAck = 6,
  Resume = 7,
  Hello = 8,
  Resumed = 9,
  ClientsConnect = 11,
  Video = 12,
  ClientDisconnect = 13,
  CodecUpdate = 14,
  MediaSinkWants = 15,
  PrepareTransition = 21,
  ExecuteTransition = 22,
  TransitionReady = 23,
  PrepareEpoch = 24,
  ExternalSender = 25,  // from here to the welcome: binary
  KeyPackage = 26,
  Proposals = 27,
  CommitWelcome = 28,
  AnnounceCommit = 29,
  Welcome = 30,
  InvalidCommitWelcome = 31,
};

constexpr size_t LONGEST_MESSAGE = 65536;
constexpr size_t MOST_PARTICIPANTS = 128;

struct Signal {
  std::string bytes;
  bool is_binary = false;
};

// Why a connection ends, in the words for a call and for a stream.
struct Wording {
  const char* call;
  const char* stream = call;

  const char* of(Role role) const { return role == Role::Call ? call : stream; }
};
std::unexpected<base::Error> refusal(const char* text);
std::unexpected<base::Error> refusal(Role, Wording);
std::unexpected<Failure> refusal(Failure::Kind, Role, Wording);

Signal build_identify(Role, const Login&);
Signal build_resume(const Login&, int64_t seq_ack);
Signal build_select_protocol(Role, const net::UdpAddress& discovered);
Signal build_heartbeat(uint64_t nonce, int64_t seq_ack);
Signal build_speaking(uint8_t flags, uint32_t ssrc);
Signal build_video(const Ssrcs&, const std::optional<VideoFormat>&);
Signal build_sink_wants();
Signal build_ready_for_transition(uint16_t id);
Signal build_invalid_commit_welcome(uint16_t id);
Signal build_binary(Op, std::string_view payload);

struct Ready {
  Ssrcs ssrcs;
  net::UdpAddress server;
};

struct SessionDescription {
  transport::Key key;
  bool is_plain = false;  // without end-to-end encryption
};

// Readers take a message's "d".
Result<std::chrono::milliseconds> read_hello(Role, const json::Value&);  // the interval of heartbeats
Result<Ready, Failure> read_ready(Role, const json::Value&, bool is_custom_server);
Result<SessionDescription, Failure> read_session_description(Role, const json::Value&, bool is_custom_server);
Result<void> read_codec(const json::Value&);
Result<uint64_t> read_signaling_field(const json::Value&, std::string_view name);
Result<uint16_t> read_transition_id(const json::Value&);
Result<uint32_t> read_ssrc(Role, const json::Value&);
uint32_t read_ssrc_or_zero(const json::Value&, std::string_view name);
Result<UserId> read_participant(const json::Value&);
Result<std::vector<UserId>> read_participant_ids(Role, const json::Value&);
Result<std::optional<std::vector<VideoSsrcs>>> read_video_streams(Role, const json::Value&);  // none: no news

bool is_resumable_close(uint16_t code);
Failure close_failure(uint16_t code);

}
