#include "voice/signaling/messages.h"

#include <algorithm>
#include <charconv>

#include "base/text/characters.h"
#include "voice/transport/discovery.h"

namespace voice::signaling {
namespace {

using json::Kind;
using json::list;
using json::object;
using json::Value;

constexpr int DAVE_VERSION = 1;
constexpr size_t MOST_STREAMS = 4;  // of one user

struct Closing {
  uint16_t code;
  const char* text;
  Failure::Kind kind = Failure::Passing;
};
constexpr Closing CLOSINGS[]{
    {4001, "Discord voice rejected an unknown opcode (4001)", Failure::Final},
    {4002, "Discord voice failed to decode a payload (4002)", Failure::Final},
    {4003, "Discord voice: not authenticated (4003)"},
    {4004, "Discord voice authentication failed; the voice token is invalid (4004)", Failure::Final},
    {4005, "Discord voice: already authenticated (4005)"},
    {4006, "Discord voice session is no longer valid; rejoin the call (4006)"},
    {4009, "Discord voice session timed out; rejoin the call (4009)"},
    {4011, "Discord voice server not found; rejoin the call (4011)"},
    {4012, "Discord voice: unknown protocol (4012)", Failure::Final},
    {4014, "Discord disconnected this device from the call", Failure::SentAway},
    {4016, "Discord voice: unknown encryption mode (4016)", Failure::Final},
    {4017, "Discord voice requires DAVE end-to-end encryption (4017)", Failure::Final},
    {4020, "Discord voice rejected a malformed request (4020)", Failure::Final},
    {4021, "Discord voice disconnected this device: rate limited (4021)", Failure::SentAway},
    {4022, "Discord voice call was terminated (4022)", Failure::SentAway},
};

Signal signal_of(Op op, Value payload) {
  return {to_text(object({{"op", uint64_t(op)}, {"d", std::move(payload)}}))};
}

Value video_stream() {
  return object({{"type", "video"}, {"rid", "100"}, {"quality", 100}});
}

std::optional<uint32_t> as_u32(const Value& value) {
  const auto number = value.integer();
  if (!number || *number > UINT32_MAX) return {};
  return uint32_t(*number);
}

Result<UserId> as_user(const Value& value) {
  std::string_view digits = value.text();
  if (digits.starts_with('+')) digits.remove_prefix(1);
  UserId user = 0;
  const auto [end, failure] = std::from_chars(digits.data(), digits.data() + digits.size(), user);
  if (failure != std::errc() || end != digits.data() + digits.size() || user == 0)
    return refusal("Malformed voice participant");
  return user;
}

bool are_distinct(const Ssrcs& ssrcs) {
  return ssrcs.video != ssrcs.audio && (ssrcs.rtx == 0 || (ssrcs.rtx != ssrcs.audio && ssrcs.rtx != ssrcs.video));
}

// If the server gives no SSRC for video, a call goes on without a camera, but a stream fails.
Result<Ssrcs> read_own_ssrcs(Role role, const Value& ready) {
  const auto audio = read_ssrc(role, ready);
  if (!audio) return std::unexpected(audio.error());
  if (role != Role::Call && *audio == 0) return refusal("Invalid stream SSRC");

  const auto streams = ready["streams"].items();
  if (role == Role::Stream && streams.empty()) return refusal("Discord did not assign a stream SSRC");
  if (role == Role::Watch || streams.empty()) return Ssrcs{*audio};

  const Value& stream = streams.front();
  const Ssrcs ssrcs{*audio, read_ssrc_or_zero(stream, "ssrc"), read_ssrc_or_zero(stream, "rtx_ssrc")};
  if (role == Role::Call) return are_distinct(ssrcs) ? ssrcs : Ssrcs{*audio};
  if (ssrcs.video == 0) return refusal("Invalid stream video SSRC");
  if (stream.has("rtx_ssrc") && !as_u32(stream["rtx_ssrc"])) return refusal("Invalid stream retransmission SSRC");
  if (!are_distinct(ssrcs)) return refusal("Invalid stream video SSRC assignment");
  return ssrcs;
}

Result<net::UdpAddress> read_server(Role role, const Value& ready, bool is_custom_server) {
  if (ready["ip"].kind() != Kind::Text)
    return refusal(role, {"Missing voice server address", "Missing stream server address"});
  const auto ip = net::parse_ip_address(ready["ip"].text());
  if (!ip) return refusal(role, {"Invalid voice server address", "Invalid stream server address"});
  if (!is_custom_server && !transport::is_public_address(*ip))
    return refusal(role,
                   {"Voice server advertised a nonpublic address", "Stream server advertised a nonpublic address"});
  const uint64_t port = ready["port"].integer().value_or(0);
  if (port == 0 || port > UINT16_MAX) return refusal(role, {"Invalid voice server port", "Invalid stream server port"});
  return net::UdpAddress{*ip, uint16_t(port)};
}

void add_stream(std::vector<VideoSsrcs>& streams, const Value& holder, std::string_view ssrc_name) {
  const uint32_t ssrc = read_ssrc_or_zero(holder, ssrc_name), rtx = read_ssrc_or_zero(holder, "rtx_ssrc");
  if (ssrc == 0) return;
  auto stream = std::ranges::find(streams, ssrc, &VideoSsrcs::ssrc);
  if (stream == streams.end()) stream = streams.insert(stream, {.ssrc = ssrc});
  if (rtx != 0) stream->rtx = rtx;
}

}

std::unexpected<base::Error> refusal(const char* text) {
  return std::unexpected(base::Error{text});
}

std::unexpected<base::Error> refusal(Role role, Wording wording) {
  return refusal(wording.of(role));
}

std::unexpected<Failure> refusal(Failure::Kind kind, Role role, Wording wording) {
  return std::unexpected(Failure{wording.of(role), kind});
}

Signal build_identify(Role role, const Login& login) {
  return signal_of(Op::Identify, object({{"server_id", std::to_string(login.server)},
                                         {"user_id", std::to_string(login.user)},
                                         {"session_id", login.session_id},
                                         {"token", login.token},
                                         {"video", true},
                                         {"streams", role == Role::Watch ? list() : list({video_stream()})},
                                         {"max_dave_protocol_version", DAVE_VERSION}}));
}

Signal build_resume(const Login& login, int64_t seq_ack) {
  return signal_of(Op::Resume, object({{"server_id", std::to_string(login.server)},
                                       {"session_id", login.session_id},
                                       {"token", login.token},
                                       {"seq_ack", seq_ack}}));
}

Signal build_select_protocol(Role role, const net::UdpAddress& discovered) {
  const Value opus = object({{"name", "opus"}, {"type", "audio"}, {"priority", 1000}, {"payload_type", RTP_OPUS}});
  const Value h264 = object({{"name", "H264"},
                             {"type", "video"},
                             {"priority", 1000},
                             {"payload_type", RTP_H264},
                             {"rtx_payload_type", RTP_RTX},
                             {"encode", role != Role::Watch},
                             {"decode", role != Role::Stream}});
  const Value place =
      object({{"address", to_string(discovered.ip)}, {"port", discovered.port}, {"mode", transport::MODE}});
  return signal_of(Op::SelectProtocol, object({{"protocol", "udp"}, {"data", place}, {"codecs", list({opus, h264})}}));
}

Signal build_heartbeat(uint64_t nonce, int64_t seq_ack) {
  return signal_of(Op::Heartbeat, object({{"t", nonce}, {"seq_ack", seq_ack}}));
}

Signal build_speaking(uint8_t flags, uint32_t ssrc) {
  return signal_of(Op::Speaking, object({{"speaking", flags}, {"delay", 0}, {"ssrc", ssrc}}));
}

Signal build_video(const Ssrcs& own, const std::optional<VideoFormat>& format) {
  Value streams = list();
  if (format) {
    Value stream = video_stream();
    stream.set("ssrc", own.video);
    stream.set("rtx_ssrc", own.rtx);
    stream.set("active", true);
    stream.set("max_bitrate", format->max_bitrate);
    stream.set("max_framerate", format->frames_per_second);
    stream.set("max_resolution", object({{"type", "fixed"}, {"width", format->width}, {"height", format->height}}));
    streams.push(std::move(stream));
  }
  return signal_of(Op::Video, object({{"audio_ssrc", own.audio},
                                      {"video_ssrc", format ? own.video : 0},
                                      {"rtx_ssrc", format ? own.rtx : 0},
                                      {"streams", streams}}));
}

Signal build_sink_wants() {
  return signal_of(Op::MediaSinkWants, object({{"any", 100}}));
}

Signal build_ready_for_transition(uint16_t id) {
  return signal_of(Op::TransitionReady, object({{"transition_id", id}}));
}

Signal build_invalid_commit_welcome(uint16_t id) {
  return signal_of(Op::InvalidCommitWelcome, object({{"transition_id", id}}));
}

Signal build_binary(Op op, std::string_view payload) {
  return {std::string(1, char(op)).append(payload), true};
}

Result<std::chrono::milliseconds> read_hello(Role role, const Value& hello) {
  constexpr double SHORTEST = 100, LONGEST = 120'000, LONGEST_USED = 5000;
  const double interval = hello["heartbeat_interval"].number().value_or(0);
  if (!(interval >= SHORTEST && interval <= LONGEST))
    return refusal(role, {"Invalid voice heartbeat interval", "Invalid stream heartbeat"});
  return std::chrono::milliseconds(int64_t(std::min(interval, LONGEST_USED)));
}

Result<Ready, Failure> read_ready(Role role, const Value& ready, bool is_custom_server) {
  const auto ssrcs = read_own_ssrcs(role, ready);
  if (!ssrcs) return std::unexpected(ssrcs.error());
  const auto server = read_server(role, ready, is_custom_server);
  if (!server) return std::unexpected(server.error());
  if (std::ranges::none_of(ready["modes"].items(), [](const Value& mode) { return mode.text() == transport::MODE; }))
    return refusal(
        Failure::Final, role,
        {"Required voice transport encryption is unavailable", "Required stream transport encryption is unavailable"});
  return Ready{*ssrcs, *server};
}

Result<SessionDescription, Failure> read_session_description(Role role, const Value& description,
                                                             bool is_custom_server) {
  if (const auto codec = read_codec(description); role != Role::Call && !codec) return std::unexpected(codec.error());

  const auto version = description["dave_protocol_version"].integer();
  SessionDescription found{.is_plain = is_custom_server && version == 0};
  if (description["mode"].text() != transport::MODE || (!found.is_plain && version != DAVE_VERSION))
    return refusal(
        Failure::NotEncrypted, role,
        {"Required DAVE version 1 encryption was not negotiated", "Discord did not negotiate encrypted stream media"});

  const Value& key = description["secret_key"];
  if (key.kind() != Kind::List) return refusal(role, {"Missing voice transport key", "Missing stream transport key"});
  const auto is_byte = [](const Value& item) { return item.integer().value_or(256) < 256; };
  if (key.items().size() != found.key.size() || !std::ranges::all_of(key.items(), is_byte))
    return refusal(role, {"Invalid voice transport key", "Invalid stream transport key"});
  std::ranges::transform(key.items(), found.key.begin(), [](const Value& item) { return uint8_t(*item.integer()); });
  return found;
}

Result<void> read_codec(const Value& payload) {
  if (text::lower(payload["video_codec"].text()) != "h264")
    return refusal("Discord selected an unavailable stream codec");
  return {};
}

Result<uint64_t> read_signaling_field(const Value& payload, std::string_view name) {
  if (const auto number = payload[name].integer()) return *number;
  return refusal("Malformed voice signaling field");
}

Result<uint16_t> read_transition_id(const Value& payload) {
  const auto id = read_signaling_field(payload, "transition_id");
  if (id && *id > UINT16_MAX) return refusal("Invalid voice transition");
  return id;
}

Result<uint32_t> read_ssrc(Role role, const Value& payload) {
  const auto ssrc = read_signaling_field(payload, "ssrc");
  if (ssrc && *ssrc > UINT32_MAX) return refusal(role, {"Invalid voice SSRC", "Invalid stream SSRC"});
  return ssrc;
}

uint32_t read_ssrc_or_zero(const Value& payload, std::string_view name) {
  return as_u32(payload[name]).value_or(0);
}

Result<UserId> read_participant(const Value& payload) {
  return as_user(payload["user_id"]);
}

Result<std::vector<UserId>> read_participant_ids(Role role, const Value& payload) {
  const Value& ids = payload["user_ids"];
  if (ids.kind() != Kind::List) return refusal(role, {"Missing voice participants", "Missing stream participants"});
  if (ids.items().size() > MOST_PARTICIPANTS)
    return refusal(role, {"Voice channel exceeds the participant limit", "Too many stream participants"});
  std::vector<UserId> users;
  for (const Value& id : ids.items()) {
    const auto user = as_user(id);
    if (!user) return refusal(role, {"Malformed voice participant", "Malformed stream participant"});
    users.push_back(*user);
  }
  return users;
}

// A call skips what is malformed or inactive. A watcher takes all that is named, and fails if anything is malformed.
Result<std::optional<std::vector<VideoSsrcs>>> read_video_streams(Role role, const Value& video) {
  const bool has_list = video["streams"].kind() == Kind::List, is_call = role == Role::Call;
  if (!is_call && video.has("streams") && !has_list) return refusal("Invalid video stream announcement");
  if (!is_call && video.has("video_ssrc") && !as_u32(video["video_ssrc"])) return refusal("Invalid video SSRC");
  if (!has_list && !video.has("video_ssrc")) return std::nullopt;

  std::vector<VideoSsrcs> streams;
  if (is_call && video["video_ssrc"].integer() == 0) return streams;
  if (!is_call || !has_list) add_stream(streams, video, "video_ssrc");
  const auto listed = video["streams"].items();
  for (const Value& stream : listed.first(std::min(listed.size(), MOST_STREAMS))) {
    if (stream.has("type") && stream["type"].text() != "video") continue;
    if (is_call && stream["active"] == Value(false)) continue;
    add_stream(streams, stream, "ssrc");
  }
  return streams;
}

bool is_resumable_close(uint16_t code) {
  constexpr uint16_t FIRST_OF_THE_SERVICE = 4000, SERVER_CRASHED = 4015;
  return code < FIRST_OF_THE_SERVICE || code == SERVER_CRASHED;
}

Failure close_failure(uint16_t code) {
  const auto found = std::ranges::find(CLOSINGS, code, &Closing::code);
  if (found == std::end(CLOSINGS)) return {"Discord voice connection closed; rejoin the call"};
  return {found->text, found->kind};
}

}
