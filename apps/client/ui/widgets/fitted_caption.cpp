#include "ui/widgets/fitted_caption.h"

#include <algorithm>

#include "ui/widgets/emoji_text.h"

namespace ui {

Rect paint_fitted_caption(Ui& ui, Vec2 at, Align2 corner, std::string_view text, FontSpec font, Colour colour,
                          float room) {
  constexpr float SLACK = 0.5f, SMALLEST_SHARE = 0.75f, SMALLEST_SIZE = 10;
  const auto fits = [&] { return caption_size(ui.painter(), text, font).x <= room + SLACK; };
  const float smallest = std::max(SMALLEST_SIZE, font.size * SMALLEST_SHARE);
  // In whole points, since each size has glyphs of its own in the atlas.
  for (; !fits(); --font.size)
    if (font.size - 1 < smallest)
      return ui.painter().text(at, corner, cut_to_width(ui, text, font, room), font, colour);
  return ui.painter().text(at, corner, text, font, colour);
}

}
