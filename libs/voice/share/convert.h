#pragma once

#include <cstdint>
#include <span>

#include "voice/share/frame.h"

namespace voice::share {

enum class Chroma { I420, Nv12 };

// For an encoder: BT.601 in the limited range, fitted into an even size with black bars. 1.5 bytes a pixel.
void convert_frame(const CapturedFrame&, Size, Chroma, std::span<uint8_t> yuv);

// For previews and thumbnails.
Size no_wider_than(uint32_t most_width, Size);
void scale_bgra_to_rgba(const CapturedFrame&, Size, std::span<uint8_t> rgba);

}
