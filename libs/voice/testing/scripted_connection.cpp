/*
 * Plays the server for one real Connection, on a clock that the test holds. Signals and datagrams
 * go in through receive_signal and receive_datagram; what the connection sends comes back through
 * the Wires overrides into `signals` and `datagrams`, and its events land in `events`. hello,
 * ready, answer_discovery and describe set up a call in that order, and run then lets time pass.
 */
#include "voice/testing/scripted_connection.h"

#include <fmt/format.h>

#include "base/json/parse.h"
#include "voice/transport/wire.h"

namespace voice::testing {
namespace {

constexpr uint32_t OWN_SSRC = 11;

// Words for told, which leaves out an event whose word is empty. std::visit needs an overload here
// for each kind of event.
struct Wording {
  std::string operator()(const Connected& event) { return event.encrypted ? "connected" : "connected in the clear"; }
  std::string operator()(const Speaking& event) {
    return fmt::format("{} {}", event.user, event.speaking ? "speaks" : "is silent");
  }
  std::string operator()(const UserJoined& event) { return fmt::format("+{}", event.user); }
  std::string operator()(const UserLeft& event) { return fmt::format("-{}", event.user); }
  std::string operator()(const KeyHolders&) { return {}; }
  std::string operator()(const Ping&) { return {}; }
  std::string operator()(const Status& event) { return event.text; }
  std::string operator()(const Ended&) { return "ended"; }
};

}

ScriptedConnection::ScriptedConnection(Role role, bool is_custom_server, Tracks more)
    : status(role, [this](VoiceEvent event) { events.push_back(std::move(event)); }) {
  static const auto key = std::make_shared<const mls::SigningKey>(mls::SigningKey::generate());
  const Login login{.token = "token", .session_id = "session", .user = OWN, .server = GROUP + 1, .channel = GROUP};
  more.push_back(track);
  // Made in the body, not in the initialiser list: by now the members that the Wires overrides
  // write to exist, even if start calls back at once.
  connection.emplace(Connection::Setup{role, login, is_custom_server, key, std::move(more)}, static_cast<Wires&>(*this),
                     status);
  connection->start(now);
  connection->socket_opened(now);
}

void ScriptedConnection::hello() {
  say(8, R"({"heartbeat_interval": 41250.5})");
}

void ScriptedConnection::ready(std::string_view changes) {
  say(2,
      json::object({{"ssrc", OWN_SSRC},
                    {"ip", "66.22.0.1"},
                    {"port", 50000},
                    {"modes", json::list({"aead_aes256_gcm_rtpsize", transport::MODE})},
                    {"streams", json::list({json::object({{"ssrc", 12}, {"rtx_ssrc", 13}})})}}),
      changes);
}

void ScriptedConnection::answer_discovery() {
  // The length is given because the text begins with a zero byte and would otherwise be empty.
  // 0x46 is 70, the size of what follows these 4 bytes: 4 of SSRC, 64 of address and 2 of port.
  std::string reply("\0\2\0\x46", 4);
  append_u32(reply, OWN_SSRC);
  // 4 + 4 + 11 bytes so far; the resize adds 53 zeros, so that the port begins at byte 72.
  reply.append("203.0.113.7").resize(72);
  append_u16(reply, 40000);
  connection->receive_datagram(reply, now);
}

void ScriptedConnection::describe(std::string_view changes) {
  say(4,
      json::object({{"mode", transport::MODE},
                    {"secret_key", std::vector(KEY.begin(), KEY.end())},
                    {"video_codec", "h264"},
                    {"dave_protocol_version", 1}}),
      changes);
}

void ScriptedConnection::set_up(std::string_view description_changes) {
  hello();
  ready();
  answer_discovery();
  describe(description_changes);
}

void ScriptedConnection::say(int op, std::string_view payload) {
  // The payload goes in unescaped, so it must be JSON itself: say(6, "5") sends {"op": 6, "d": 5}.
  connection->receive_signal({fmt::format(R"({{"op": {}, "d": {}}})", op, payload)}, now);
}

void ScriptedConnection::say_binary(int op, std::string_view payload) {
  std::string bytes;
  // Counted before use, so the first number is 1. Texts from say carry none.
  append_u16(bytes, ++sequence_);
  connection->receive_signal({bytes.append(1, char(op)).append(payload), true}, now);
}

void ScriptedConnection::run(Time::duration span) {
  const Time until = now + span;
  while (!connection->ended() && connection->next_due() <= until) {
    const size_t before = signals.size();
    // At least 100 microseconds on in each turn, or a connection that stays due would hold the
    // clock still and the loop would never end.
    now = std::max(now + std::chrono::microseconds(100), connection->next_due());
    connection->advance(now);
    // By index, since an answer may make the connection send more and move the vector. A heartbeat
    // sent before this advance gets no answer here.
    for (size_t i = before; answers_heartbeats && i < signals.size(); ++i)
      if (const auto signal = json::parse(signals[i].bytes); signal && (*signal)["op"].integer() == 3)
        say(6, to_text((*signal)["d"]));
  }
  // The last turn may have gone past `until`, and time must not run back. If the connection has
  // ended, the span still passes.
  now = std::max(now, until);
}

std::vector<json::Value> ScriptedConnection::said(int op) const {
  std::vector<json::Value> payloads;
  for (const auto& signal : signals)
    if (const auto text = json::parse(signal.bytes); !signal.is_binary && text.value()["op"].integer() == op)
      payloads.push_back((*text)["d"]);
  return payloads;
}

std::vector<std::string> ScriptedConnection::said_binary(int op) const {
  std::vector<std::string> payloads;
  for (const auto& signal : signals)
    if (signal.is_binary && signal.bytes[0] == op) payloads.push_back(signal.bytes.substr(1));
  return payloads;
}

std::string ScriptedConnection::told() const {
  std::string text;
  for (const VoiceEvent& event : events)
    if (const std::string word = std::visit(Wording{}, event); !word.empty()) text += (text.empty() ? "" : ", ") + word;
  return text;
}

bool ScriptedConnection::send_datagram(std::string_view datagram) {
  constexpr std::string_view KEEPALIVE = "\x13\x37\xCA\xFE", ANSWER = "\x13\x37\xF0\x0D";
  if (is_network_down) return false;
  datagrams.emplace_back(datagram);
  // The answer arrives inside the connection's own call to send, and repeats whatever followed the
  // four marker bytes.
  if (answers_keepalives && datagram.starts_with(KEEPALIVE))
    connection->receive_datagram(std::string(ANSWER).append(datagram.substr(KEEPALIVE.size())), now);
  return true;
}

void ScriptedConnection::say(int op, json::Value payload, std::string_view changes) {
  const json::Value changed = json::parse(changes).value();
  for (const auto& [key, value] : changed.members()) payload.set(key, value);
  say(op, to_text(payload));
}

}
