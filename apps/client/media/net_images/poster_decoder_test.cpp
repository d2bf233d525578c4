/*
 * Checks the size of posters made from PNG files, and that other data is refused.
 */
#include <doctest/doctest.h>

#include "imaging/encode.h"
#include "media/net_images/decoders.h"

TEST_CASE("posters of GIFs are small") {
  // Shrunk by half or more, shrunk with rounding (10 x 256 / 300 = 8.53, so 9), and small enough
  // to stay unchanged.
  constexpr struct {
    uint32_t width, height, poster_width, poster_height;
  } CASES[] = {{1000, 500, 256, 128}, {300, 10, 256, 9}, {200, 100, 200, 100}};
  for (const auto& [width, height, poster_width, poster_height] : CASES) {
    const std::string file = imaging::encode_png(imaging::Picture(width, height)).value();
    const auto poster = net_images::decode_poster(file);
    REQUIRE(poster);
    CHECK(poster->pixels->width == poster_width);
    CHECK(poster->pixels->height == poster_height);
  }
  CHECK_FALSE(net_images::decode_poster("neither picture nor video"));
}
