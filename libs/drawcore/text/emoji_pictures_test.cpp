/*
 * Checks size and rough colours of one decoded picture, then which texts count as a single known
 * emoji.
 */
#include <doctest/doctest.h>

#include "drawcore/text/emoji_pictures.h"

using namespace drawcore::text;

TEST_CASE("emoji pictures: one for each emoji that the font knows as a whole") {
  const auto heart = emoji_picture("❤\uFE0F");
  REQUIRE(heart);
  CHECK(heart->width == 72);
  CHECK(heart->height == 72);
  // Row 36, column 36 is the middle of the heart and should be red; the corner lies in the empty
  // margin.
  const auto middle = heart->pixels[36 * 72 + 36], corner = heart->pixels[0];
  CHECK(middle.r > 180);
  CHECK(middle.b < 100);
  CHECK(corner.a == 0);

  for (const char* known : {"👍🏽", "👩\u200D👩\u200D👧", "🇩🇪", "1\uFE0F\u20E3"})
    CHECK_MESSAGE(has_emoji_picture(known), std::string(known));
  // An empty text, two emoji side by side, a joined pair without a glyph of its own, and a code
  // point that the font lacks.
  for (const char* unknown : {"", "😀😀", "👍\u200D👍", "\U0001FAFF"})
    CHECK_MESSAGE(!has_emoji_picture(unknown), std::string(unknown));
}
