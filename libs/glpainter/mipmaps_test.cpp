/*
 * Checks the averaging of light, odd sizes and pictures one texel wide.
 */
#include <doctest/doctest.h>

#include "glpainter/mipmaps.h"

using drawcore::Colour, drawcore::RgbaImage;

TEST_CASE("half a picture averages light, not bytes, and keeps plain colours") {
  constexpr Colour BLACK{0, 0, 0, 255}, WHITE{255, 255, 255, 255}, CLEAR{};
  // The white fifth column has no partner and is dropped. Averaging bytes would give about 128
  // instead of 188.
  const RgbaImage board =
      glpainter::halved({5, 2, {BLACK, WHITE, CLEAR, CLEAR, WHITE, WHITE, BLACK, CLEAR, CLEAR, WHITE}});
  CHECK(board.pixels == std::vector<Colour>{{188, 188, 188, 255}, CLEAR});

  for (int byte = 0; byte < 256; ++byte) {
    const Colour plain{uint8_t(byte), uint8_t(byte), uint8_t(byte), uint8_t(byte)};
    const RgbaImage line = glpainter::halved({1, 3, {plain, plain, plain}});
    CHECK(line.height == 1);
    CHECK(line.pixels == std::vector<Colour>{plain});
  }
}
