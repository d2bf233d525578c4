#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

// The frames of a WebSocket, apart from any connection.
namespace net {

enum class Opcode : uint8_t { Continuation, Text, Binary, Close = 8, Ping, Pong };

struct Frame {
  Opcode opcode{};
  bool last = false;  // of its message
  std::string payload;
};

enum class FrameState : uint8_t { Whole, Incomplete, Broken };

// Reads the frame that begins at `place`, and moves `place` behind it. Clients send masked frames, servers plain ones.
FrameState take_frame(std::string_view received, size_t& place, bool masked, Frame&, size_t longest_payload = SIZE_MAX);

std::string make_frame(Opcode, std::string_view payload, bool masked);

}
