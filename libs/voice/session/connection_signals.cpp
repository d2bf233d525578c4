// What a connection does with each message of its server.
#include <algorithm>
#include <cstring>

#include "base/json/parse.h"
#include "voice/session/connection.h"
#include "voice/transport/wire.h"

namespace voice {

using namespace std::chrono_literals;
using namespace signaling;

namespace {

// The field must be exactly 1. If it cannot be read, the reader's own error is returned; another
// number gives the caller's kind and wording. So version 0 in a prepared transition ends as
// NotEncrypted, while version 2 in a prepared epoch ends as Final.
Result<void, Failure> require_version_1(Role role, const json::Value& payload, Failure::Kind kind, Wording otherwise) {
  const auto version = read_signaling_field(payload, "protocol_version");
  if (!version) return std::unexpected(version.error());
  if (*version != 1) return refusal(kind, role, otherwise);
  return {};
}

}

// The sequence number is kept before the message is handled, whatever the handler then returns,
// because a resume names the last message received and not the last one understood.
Connection::Step Connection::take_signal(const Signal& signal) {
  const std::string_view bytes = signal.bytes;
  if (signal.is_binary) {
    // Two bytes of sequence number and one of opcode make the header. Exactly three bytes pass
    // with an empty payload; with fewer, substr(3) would throw.
    if (bytes.size() < 3) return refusal(role_, {"Truncated DAVE signaling", "Truncated stream DAVE signaling"});
    seq_ack_ = read_u16(bytes, 0);
    return take_binary(Op(read_u8(bytes, 2)), bytes.substr(3));
  }

  const auto message = json::parse(bytes);
  if (!message) return refusal(role_, {"Invalid voice JSON", "Invalid stream JSON"});
  // A message whose seq is absent, no integer or too large for int64_t leaves the old number
  // standing. After seq 7, a message with 12.0 still leaves 7 to be named by a resume.
  if (const auto seq = (*message)["seq"].integer(); seq && *seq <= INT64_MAX) seq_ack_ = int64_t(*seq);
  const auto op = read_signaling_field(*message, "op");
  if (!op) return std::unexpected(op.error());
  return take_text(Op(*op), (*message)["d"]);
}

Connection::Step Connection::take_text(Op op, const json::Value& payload) {
  switch (op) {
  case Op::Hello:
    return take_hello(payload);
  case Op::HeartbeatAck:
    take_heartbeat_ack(payload);
    return {};
  case Op::Ready:
    return take_ready(payload);
  case Op::SessionDescription:
    return take_session_description(payload);
  case Op::Resumed:
    return take_resumed();
  case Op::CodecUpdate:
    return take_codec_update(payload);
  case Op::ClientsConnect:
    return take_clients_connect(payload);
  case Op::ClientDisconnect:
    return take_client_disconnect(payload);
  case Op::Speaking:
    return take_speaking(payload);
  case Op::Video:
    return take_video(payload);
  case Op::PrepareTransition:
    return take_prepare_transition(payload);
  case Op::ExecuteTransition:
    return take_execute_transition(payload);
  case Op::PrepareEpoch:
    return take_prepare_epoch(payload);
  // An unlisted text opcode passes without effect, though its seq has counted. An unlisted binary
  // one is refused.
  default:
    return {};
  }
}

Connection::Step Connection::take_binary(Op op, std::string_view payload) {
  switch (op) {
  case Op::ExternalSender:
    return dave_.set_external_sender(payload);
  case Op::Proposals:
    return dave_.take_proposals(payload);
  case Op::AnnounceCommit:
  case Op::Welcome: {
    unconfirmed_.clear();  // the server has had what it needed
    const auto taken = dave_.take_commit_or_welcome(op, payload, now_);
    // This follows the handling, since it looks at the flow that results from it. It runs even if
    // the handling failed, and the failure is still returned.
    wait_for_keys(PATIENCE_TO_RECOVER);
    return taken;
  }
  default:
    return refusal(role_, {"Unsupported DAVE opcode; call stopped", "Unsupported stream DAVE opcode"});
  }
}

Connection::Step Connection::take_hello(const json::Value& payload) {
  const auto interval = read_hello(role_, payload);
  if (!interval) return std::unexpected(interval.error());
  // A call refuses a second Hello while its heartbeat runs; the other roles start theirs anew. A
  // resumed call gets another Hello on its new socket, so by then the heartbeat must no longer
  // count as started.
  if (role_ == Role::Call && heartbeat_.is_started()) return refusal("Invalid voice heartbeat negotiation");
  heartbeat_.start(*interval);
  return {};
}

void Connection::take_heartbeat_ack(const json::Value& payload) {
  const auto nonce = payload["t"].integer();
  const auto answer = nonce ? heartbeat_.acknowledge(*nonce, now_) : std::nullopt;
  if (!answer) return;
  // There is no answer without a nonce, so it is set here. The comparison is strict: a signal sent
  // after heartbeat 3 may have been lost although 3 was answered, so it stays until the answer to
  // 4.
  std::erase_if(unconfirmed_, [&](const Unconfirmed& sent) { return sent.after_heartbeat < *nonce; });
  // A late answer is still an answer but has no round trip, and then no Ping is reported.
  if (answer->round_trip) report(Ping{uint32_t(std::min<int64_t>(answer->round_trip->count(), UINT32_MAX))});
  // An answer that comes before the server has confirmed the resume does not reset the count.
  if (!is_resuming_) resumes_in_a_row_ = 0;
}

Connection::Step Connection::take_ready(const json::Value& payload) {
  if (path_.is_open())
    return refusal(
        role_, {"Unexpected voice transport replacement; rejoin the call", "Unexpected stream transport replacement"});
  const auto ready = read_ready(role_, payload, is_custom_server_);
  if (!ready) return std::unexpected(ready.error());
  // Set before the path opens, because the discovery request carries the audio SSRC.
  ssrcs_ = ready->ssrcs;
  const auto opened = path_.open(ready->server, ssrcs_.audio, now_);
  if (opened) report(Status{"discovering"});
  return opened;
}

Connection::Step Connection::take_session_description(const json::Value& payload) {
  // A description is taken once, after discovery has ended. A second one would replace the key
  // under running media.
  if (cipher_ || !path_.is_open() || path_.is_discovering())
    return refusal(role_, {"Unexpected voice session description", "Unexpected stream session description"});
  auto description = read_session_description(role_, payload, is_custom_server_);
  if (!description) return std::unexpected(description.error());
  cipher_.emplace(description->key);
  // Wiped only after the cipher was made from it. Unlike a memset of memory that is not read
  // again, explicit_bzero is not optimized away.
  explicit_bzero(description->key.data(), description->key.size());
  described_at_ = now_;

  // Somebody who only listens or watches must be announced, too, before media come.
  say_speaking(0);
  say_video({});
  dave_.begin(description->is_plain);
  status_.is_encrypted = !description->is_plain;
  report(Status{"securing"});
  return {};
}

Connection::Step Connection::take_resumed() {
  if (role_ != Role::Call) return {};
  // The exchange also clears the mark, so a second Resumed is refused like one that no resume
  // asked for, and heartbeat answers can reset the count again.
  if (!std::exchange(is_resuming_, false)) return refusal("Unexpected voice resumption");
  report(Status{"resumed"});
  say_speaking(0);
  say_video(shown_video_);                          // the camera may have gone off meanwhile
  path_.expect_answer(now_ + PATIENCE_FOR_ANSWER);  // the network may have changed
  return {};
}

Connection::Step Connection::take_codec_update(const json::Value& payload) {
  if (role_ == Role::Call) return {};
  if (!cipher_) return refusal("Stream codec update preceded session description");
  // An update that names no video codec has nothing to be checked and passes.
  return payload.has("video_codec") ? read_codec(payload) : Result<void>();
}

Connection::Step Connection::take_clients_connect(const json::Value& payload) {
  const auto users = read_participant_ids(role_, payload);
  if (!users) return std::unexpected(users.error());
  const auto joined = dave_.add_participants(*users);
  if (!joined) return std::unexpected(joined.error());
  // Only newcomers are in the list. For users 1, 2 and 2, where 1 is ourselves, it holds just 2.
  // With nobody new the deadline stays, so repeated lists cannot put it off.
  if (!joined->empty()) wait_for_keys(PATIENCE_TO_JOIN);
  for (const UserId user : *joined) report(UserJoined{user});
  return {};
}

Connection::Step Connection::take_client_disconnect(const json::Value& payload) {
  const auto user = read_participant(payload);
  if (!user) return std::unexpected(user.error());
  // Tracks hear of a leaver even if no join was ever reported, as they may know an SSRC of theirs.
  // UserLeft needs a known participant, so that is asked before the removal below. For our own
  // user only the removal runs, and its error ends the connection.
  if (*user != login_.user) {
    tell_tracks({.user = *user, .has_left = true});
    if (dave_.is_connected(*user)) report(UserLeft{*user});
  }
  return dave_.remove_participant(*user);
}

Connection::Step Connection::take_speaking(const json::Value& payload) {
  const auto user = read_participant(payload);
  if (!user) return std::unexpected(user.error());
  // Past this point an SSRC is required. Leaving first means that a message about ourselves, or on
  // a sent stream, cannot fail for want of one.
  if (*user == login_.user || role_ == Role::Stream) return {};
  const auto ssrc = read_ssrc(role_, payload);
  if (!ssrc) return std::unexpected(ssrc.error());
  tell_tracks({.user = *user, .audio_ssrc = *ssrc});
  return {};
}

Connection::Step Connection::take_video(const json::Value& payload) {
  const auto user = read_participant(payload);
  if (!user) return std::unexpected(user.error());
  if (*user == login_.user || role_ == Role::Stream) return {};
  auto video = read_video_streams(role_, payload);
  if (!video) return std::unexpected(video.error());
  // The audio SSRC is optional here, and 0 stands for a missing one.
  tell_tracks({.user = *user, .audio_ssrc = read_ssrc_or_zero(payload, "audio_ssrc"), .video = std::move(*video)});
  return {};
}

Connection::Step Connection::take_prepare_transition(const json::Value& payload) {
  constexpr Wording DOWNGRADE{"Discord requested a voice encryption downgrade; call stopped",
                              "Discord requested a stream encryption downgrade"};
  if (const auto version = require_version_1(role_, payload, Failure::NotEncrypted, DOWNGRADE); !version)
    return version;
  const auto id = read_transition_id(payload);
  if (!id) return std::unexpected(id.error());
  return dave_.prepare_transition(*id);
}

Connection::Step Connection::take_execute_transition(const json::Value& payload) {
  const auto id = read_transition_id(payload);
  if (!id) return std::unexpected(id.error());
  // An id that was never prepared is no error.
  dave_.execute_transition(*id);
  return {};
}

Connection::Step Connection::take_prepare_epoch(const json::Value& payload) {
  constexpr Wording UNSUPPORTED{"Unsupported DAVE protocol version; call stopped", "Unsupported stream DAVE version"};
  if (const auto version = require_version_1(role_, payload, Failure::Final, UNSUPPORTED); !version) return version;
  const auto epoch = read_signaling_field(payload, "epoch");
  if (!epoch) return std::unexpected(epoch.error());
  // Only epoch 1 begins the group anew; for another number the present group stays.
  if (*epoch != 1) return {};
  const auto fresh = dave_.start_again();
  // Starting again comes first, because the deadline moves only while the flow is stopped.
  wait_for_keys(PATIENCE_TO_RECOVER);
  return fresh;
}

void Connection::tell_tracks(const Peer& peer) {
  for (const auto& track : tracks_) track->peer(*this, peer, now_);
}

// The server has shown that it works on our keys, so it gets the full time for them again.
void Connection::wait_for_keys(std::chrono::seconds patience) {
  // The deadline is replaced, not extended. A newcomer at 80 s moves it from 90 s to 170 s, but a
  // welcome at 10 s that leaves the flow stopped brings it from 90 s to 40 s. While media flow it
  // is left alone.
  if (dave_.flow() == Flow::Stopped) deadline_ = now_ + patience;
}

}
