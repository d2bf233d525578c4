/*
 * Cuts the received bytes into frames, decides how to react to each, and writes answers back as
 * bytes. The caller appends to one buffer and calls take_frame until it returns none, then passes
 * each frame to react. The only state between calls is the caller's: the buffer and client_id,
 * which a handshake sets and which commands need. Reporting the activity and closing the
 * connection are left to the caller, through the Reaction.
 */
#include "services/rpc/protocol.h"

#include <fmt/format.h>

#include "base/json/parse.h"
#include "base/log.h"
#include "discord/addresses.h"
#include "services/rpc/activities.h"

namespace rpc {
namespace {

using json::object, json::Value;

constexpr size_t HEADER = 8, LONGEST_PAYLOAD = 65'536;

// Needs at least four bytes. The cast to uint8_t keeps a byte above 127 from becoming negative and
// filling the higher bits. The bytes 1, 2, 0, 0 give 1 + 2 * 256 = 513.
uint32_t read_word(std::string_view bytes) {
  uint32_t word = 0;
  for (size_t i = 0; i < 4; ++i) word |= uint32_t(uint8_t(bytes[i])) << (8 * i);
  return word;
}

void append_word(std::string& bytes, uint32_t word) {
  for (size_t i = 0; i < 4; ++i) bytes += char(word >> (8 * i));
}

Frame message(std::string_view command, Value event, Value data, Value nonce) {
  return {Opcode::Frame, object({{"cmd", command}, {"evt", event}, {"data", data}, {"nonce", nonce}})};
}

Value ready_payload(const Value& user) {
  using discord::addresses::MEDIA, discord::addresses::WEB_HOST;
  // Keeps what follows the last slash, so that only the host is left of an address.
  const Value config = object({{"cdn_host", MEDIA.substr(MEDIA.rfind('/') + 1)},
                               {"api_endpoint", fmt::format("//{}/api", WEB_HOST)},
                               {"environment", "production"}});
  return object({{"v", 1}, {"config", config}, {"user", user}});
}

Reaction handshake(const Value& payload, std::string& client_id, const Value& user) {
  const std::string_view named = payload["client_id"].text();
  // An id sent as a number has no text and is refused as well. client_id is then left as it was.
  if (!is_id(named))
    return {.answer = Frame{Opcode::Close, object({{"code", 4000}, {"message", "Invalid Client ID"}})}, .ends = true};
  log::info("talverno::rpc", "rpc: program connected (application {})", named);
  client_id = named;
  return {.answer = message("DISPATCH", "READY", ready_payload(user), {})};
}

Reaction handle_command(const Value& payload, std::string_view client_id) {
  const std::string_view command = payload["cmd"].text();
  // Repeats the command and the nonce, by which the program can match the answer to its request.
  const auto answer = [&](Value data, Value event = {}) { return message(command, event, data, payload["nonce"]); };
  if (command == "SUBSCRIBE" || command == "UNSUBSCRIBE") return {.answer = answer(object({{"evt", payload["evt"]}}))};
  if (command != "SET_ACTIVITY")
    return {.answer = answer(object({{"code", 1000}, {"message", "TalVerno only supports Rich Presence"}}), "ERROR")};

  const Value& activity = payload["args"]["activity"];
  // Anything but an object, such as null or a list, clears the activity: sets_activity is true and
  // activity stays empty.
  if (activity.kind() != json::Kind::Object) return {.answer = answer({}), .sets_activity = true};
  // Only the answer shows the changed id and type. The activity handed on is the one received, so
  // whoever uses it must still normalise it.
  Value echo = activity;
  echo.set("application_id", client_id);
  echo.set("type", allowed_type(activity));
  return {.answer = answer(std::move(echo)), .sets_activity = true, .activity = activity};
}

}

Result<std::optional<Frame>> take_frame(std::string& received) {
  const std::string_view bytes = received;
  if (bytes.size() < HEADER) return std::nullopt;
  const size_t length = read_word(bytes.substr(4));
  // Checked before the payload has arrived, so that a huge length isn't waited for. The buffer
  // isn't changed, and the caller has to give up the connection.
  if (length > LONGEST_PAYLOAD) return std::unexpected(base::Error{"frame too big"});
  if (bytes.size() < HEADER + length) return std::nullopt;
  // A payload that isn't JSON becomes null, yet the frame is still taken out, so the next one
  // starts in the right place.
  Frame frame{Opcode(read_word(bytes)), json::parse(bytes.substr(HEADER, length)).value_or(Value())};
  // Comes last, because `bytes` looks into `received` and would be invalid afterwards.
  received.erase(0, HEADER + length);
  return frame;
}

std::string to_bytes(const Frame& frame) {
  const std::string text = to_text(frame.payload);
  std::string bytes;
  append_word(bytes, uint32_t(frame.opcode));
  append_word(bytes, uint32_t(text.size()));
  return bytes + text;
}

Reaction react(const Frame& frame, std::string& client_id, const Value& user) {
  switch (frame.opcode) {
  case Opcode::Handshake:
    return handshake(frame.payload, client_id, user);
  case Opcode::Frame:
    // A command before a successful handshake ends the connection without an answer.
    return client_id.empty() ? Reaction{.ends = true} : handle_command(frame.payload, client_id);
  case Opcode::Close:
    return {.ends = true};
  case Opcode::Ping:
    return {.answer = Frame{Opcode::Pong, frame.payload}};
  // Unknown opcodes, and Pong, are ignored and the connection stays open.
  default:
    return {};
  }
}

}
