#include <sstream>

#include <doctest/doctest.h>

#include "base/carried.h"
#include "ui/server_tag/badge_art.h"

extern "C" const base::CarriedFile carried_tag_badges;

namespace {

using namespace ui::server_tag;
using toolkit::Colour;

constexpr uint8_t HEART = 7;

TEST_CASE("tag badges: each takes on the colours that it says it has") {
  for (uint8_t badge = 0; badge < BADGE_COUNT; ++badge) {
    CAPTURE(badge_name(badge));
    const auto own = badge_image(badge, {}, 16).pixels;
    CHECK(badge_image(badge, {.primary = 0x123456}, 16).pixels != own);
    CHECK((badge_image(badge, {.secondary = 0x123456}, 16).pixels != own) == has_second_colour(badge));
  }
  CHECK(badge_image(BADGE_COUNT, {}, 16).pixels.empty());
}

TEST_CASE("tag badges: a row of a drawing has 16 cells") {
  std::istringstream file{std::string(carried_tag_badges.text())};
  for (std::string line; std::getline(file, line);)
    if (!line.empty() && !line.contains(' ')) CHECK_MESSAGE(line.size() == 16, line);
}

TEST_CASE("tag badges: a shade lies between the server's colour and the design's brightness") {
  constexpr size_t BODY = 3 * 16 + 3, RIM = 2 * 16 + 3;
  CHECK(badge_image(HEART, {}, 16).pixels[BODY] == Colour{0xff, 0x7f, 0xc0, 255});
  // A third of black's luminance and two thirds of 0.52.
  CHECK(badge_image(HEART, {.primary = 0}, 16).pixels[BODY] == Colour{159, 159, 159, 255});
  CHECK(badge_image(HEART, {.primary = 0xffffff}, 16).pixels[RIM] == Colour{255, 255, 255, 255});
}

TEST_CASE("tag badges: a pixel of a smaller picture is the mean of the cells below it") {
  // The heart's tip: one black cell of four.
  CHECK(badge_image(HEART, {}, 8).pixels[7 * 8 + 3] == Colour{0, 0, 0, 64});
}

}
