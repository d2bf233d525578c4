/*
 * Follows the atlas through its fixed layout, growth, partial uploads and overflow, with positions
 * worked out from the packing rules.
 */
#include <doctest/doctest.h>

#include "drawcore/glyph_atlas.h"

using namespace drawcore;
using texture_atlas::GlyphAtlas;

TEST_CASE("glyph atlas: discs above, glyphs in rows below, growing downwards") {
  GlyphAtlas atlas({1024, 32});
  CHECK(atlas.image().at(0, 0) == 255);
  CHECK(atlas.image().at(3, 1) == 255);  // the middle of the smallest disc
  CHECK(atlas.disc_sprites().size() == 9);
  CHECK(atlas.disc_sprites().back().width == 19);
  CHECK_FALSE(atlas.take_delta()->at);

  // The 12 rows from 24 end at 36, past the height of 32, so it doubles.
  CHECK(atlas.allocate(10, 12) == PixelSize{0, 24});
  CHECK(atlas.image().height == 64);
  atlas.take_delta();
  CHECK(atlas.allocate(10, 5) == PixelSize{11, 24});
  // 22 + 1010 exceeds 1024, so a new row starts at 24 + 12 + 1.
  CHECK(atlas.allocate(1010, 3) == PixelSize{0, 37});
  const auto delta = atlas.take_delta();
  CHECK(delta->at == PixelSize{0, 24});
  // One rectangle covers both glyphs, from row 24 to the end of the second at 40.
  CHECK(size_of(delta->image) == PixelSize{1010, 16});
  CHECK_FALSE(atlas.take_delta());
}

TEST_CASE("glyph atlas: when full it overwrites itself and says so") {
  GlyphAtlas atlas({1024, 32});
  while (atlas.fill_ratio() < 1) atlas.allocate(1000, 100);
  CHECK(atlas.image().height == 1024);
  // The overflowing glyph went to row 1024 / 3 = 341 and took 1000 texels and a gap.
  CHECK(atlas.allocate(20, 20) == PixelSize{1001, 341});
}
