#pragma once

#include <cstdint>

namespace drawcore {

enum class TextAntialiasing : uint8_t { Grayscale, LcdRgb, LcdBgr };  // Rgb: the red stripe is on the left

// Of the whole program, chosen before the first frame. The painter reads it.
inline TextAntialiasing text_antialiasing = TextAntialiasing::Grayscale;

// Inside a custom paint: from there on in paint order text is grey, or again as chosen. Every frame starts as chosen.
struct GrayscaleText {
  bool on = true;
};

}
