#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

namespace imaging {

struct Picture {
  uint32_t width = 0, height = 0;
  std::vector<uint8_t> rgba;  // row after row from the top, colours not multiplied by alpha

  Picture() = default;
  Picture(uint32_t width, uint32_t height) : width(width), height(height), rgba(size_t(width) * height * 4) {}

  uint8_t* row(uint32_t y) { return rgba.data() + size_t(y) * width * 4; }
  const uint8_t* row(uint32_t y) const { return rgba.data() + size_t(y) * width * 4; }
};

}
