/*
 * Checks that a carried logo and an icon glyph both come filled with their platform's colour.
 */
#include <doctest/doctest.h>

#include "style/brand_marks.h"

TEST_CASE("brand marks: marks and icons come in the brand's colour") {
  CHECK(brand_marks::find("github")->svg.contains("fill=\"#FFFFFF\""));
  CHECK(brand_marks::find("xbox")->svg.contains("fill=\"#107C10\""));
}
