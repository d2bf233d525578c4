#pragma once

#include <cstdint>

namespace voice::e2ee {

// Decides which bytes of a frame stay in the clear.
enum class Codec : uint8_t { Opus = 1, Vp8, Vp9, H264, H265, Av1 };

}
