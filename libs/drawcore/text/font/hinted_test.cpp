/*
 * Draws four characters in six styles of Inter at three sizes and counts the rows with hardly any
 * ink. The fonts must be installed at the given path, or the test stops.
 */
#include <algorithm>

#include <doctest/doctest.h>
#include <ft2build.h>

#include "drawcore/text/font/hinted.h"
#include FT_FREETYPE_H

namespace drawcore::text::hinted {

TEST_CASE("small letters keep a clear row of pixels below their dots and accents") {
  FT_Library library;
  REQUIRE(FT_Init_FreeType(&library) == 0);
  for (const std::string weight : {"Regular", "Medium", "SemiBold", "Bold", "Italic", "BoldItalic"}) {
    FT_Face face;
    REQUIRE(FT_New_Face(library, ("/usr/share/fonts/opentype/inter/Inter-" + weight + ".otf").c_str(), 0, &face) == 0);
    for (const int size : {12, 13, 14})
      for (const char32_t letter : U"ijä!") {
        // The literal's closing zero is part of the range.
        if (!letter) continue;
        CAPTURE(weight);
        CAPTURE(size);
        CAPTURE(uint32_t(letter));
        // At 72 dpi a point is a pixel.
        FT_Set_Char_Size(face, 0, size * 64, 72, 72);
        const CoverageImage image = rasterize_glyph(face, FT_Get_Char_Index(face, letter));
        int clear = 0;
        // A row is clear if its darkest cell is below 63 of 255.
        for (auto row = image.cells.begin(); row != image.cells.end(); row += image.width)
          clear += std::ranges::max(std::span(row, size_t(image.width))) < 255 / 4;
        CHECK(clear >= 1);  // newer versions of Inter leave two below the stem of "!"
        CHECK(clear <= 2);
      }
    FT_Done_Face(face);
  }
  FT_Done_FreeType(library);
}

}
