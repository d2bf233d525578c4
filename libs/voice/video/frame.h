#pragma once

#include <cstdint>
#include <string>

#include "voice/call/engine.h"

namespace voice::video {

// Somebody's frame as it was received: whole, and in the clear.
struct Frame {
  UserId user = 0;
  uint32_t ssrc = 0, timestamp = 0;
  bool is_key = false;
  std::string annex_b;
};

}
