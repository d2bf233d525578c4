#include <doctest/doctest.h>

#include "drawcore/text/fonts.h"
#include "toolkit/laid_out_text.h"

namespace toolkit {

TEST_CASE("a selection covers the letters it holds, wherever they stand, and a line break") {
  drawcore::text::fonts::Fonts fonts(1, 4096, drawcore::text::FontCatalog::built_in());
  const auto lay_out = [&](std::string_view text) { return fonts.layout_unwrapped(text, {16}, {255, 255, 255, 255}); };
  const struct {
    const char* text;
    CursorRange selected;
    size_t boxes;
  } cases[] = {{"hello", {1, 3}, 1},  {"hello", {3, 1}, 1},  {"ab שלום cd", {1, 5}, 2},
               {"ab\ncd", {1, 4}, 3}, {"ab\ncd", {2, 3}, 1}, {"ab", {1, 1}, 0}};
  for (const auto& [text, selected, boxes] : cases) {
    INFO(std::string(text));
    LaidOutText::Sizes sizes;
    LaidOutText laid_out(text, false, {9, 16}, 1000, lay_out, sizes);
    CHECK(laid_out.boxes(selected, Rect::everything()).size() == boxes);
  }

  const auto lay_out_apart = [&](std::string_view text) {
    auto job = drawcore::text::TextJob::single(std::string(text), {16}, {255, 255, 255, 255});
    job.sections.front().format.letter_spacing = 9;
    return fonts.layout(job);
  };
  LaidOutText::Sizes sizes;
  CHECK(LaidOutText("hello", false, {9, 16}, 1000, lay_out_apart, sizes).boxes({1, 4}, Rect::everything()).size() == 1);
}

}
