#pragma once

#include <cstdint>

namespace drawcore {

enum class TextAntialiasing : uint8_t { Grayscale, LcdRgb, LcdBgr };  // Rgb: the red stripe is on the left

// For the whole program. Set it before the first frame; the painter reads it.
inline TextAntialiasing text_antialiasing = TextAntialiasing::Grayscale;

// A custom paint with this makes all text painted after it grey, or (`on` is false) smoothed as chosen again. Every
// frame starts as chosen.
struct GrayscaleText {
  bool on = true;
};

}
