#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "base/json/value.h"
#include "base/result.h"

// The protocol between a program and this client (Rich Presence), without the socket.
namespace rpc {

enum class Opcode : uint32_t { Handshake, Frame, Close, Ping, Pong };

// On the wire: opcode and length, 32 bits each with the lowest byte first, then the payload's text.
struct Frame {
  Opcode opcode{};
  json::Value payload;  // also null if it isn't JSON
};

Result<std::optional<Frame>> take_frame(std::string& received);  // none: it isn't complete yet
std::string to_bytes(const Frame&);

struct Reaction {
  std::optional<Frame> answer{};
  bool ends = false;  // close the connection after the answer
  bool sets_activity = false;
  std::optional<json::Value> activity{};  // none: it is cleared
};

// `client_id` is the connection's, and empty until a handshake sets it.
Reaction react(const Frame&, std::string& client_id, const json::Value& user);

}
