/*
 * Paints a strip as wide as the space it gets, with one line of text and a cross at its right end,
 * and tells in the same call whether the cross was clicked. It keeps no state, so the caller
 * decides in each frame whether the bar is there.
 */
#include "ui/composer/notice_bar.h"

#include "style/fonts.h"
#include "style/palette.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/emoji_text.h"

namespace ui::composer {

bool draw_notice_bar(Ui& ui, std::string_view text, const char* cross) {
  constexpr float HEIGHT = 32, MARGIN = 14, CROSS = 28;
  const palette::Palette& colours = palette::current();
  const Rect bar = ui.allocate({ui.available_width(), HEIGHT}).rect;
  const float middle = bar.center().y;
  ui.painter().rect(bar, CornerRadii::same(8), colours.bg_secondary);
  // The text gets what both margins and the cross leave: a bar 400 wide has 400 - 28 - 28 = 344
  // for it.
  paint_line(ui, {bar.min.x + MARGIN, middle}, text, fonts::plain(14), colours.text_normal,
             bar.width() - 2 * MARGIN - CROSS);
  const IconLook look{.glyph = 8,
                      .tooltip = cross,
                      .fill = Shades{colours.interactive_normal, colours.interactive_hover},
                      .ink = Shades{colours.bg_secondary, colours.bg_secondary},
                      .radius = 8};
  const Rect box = Rect::around({bar.max.x - MARGIN - 9, middle}, {16, 16});
  return close_button_at(ui, box, Id::of("notice_bar", cross), look).clicked();
}

}
