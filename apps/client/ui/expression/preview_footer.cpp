/*
 * Paints the strip that shows one emoji or sticker with its title, leaving out picture, subtitle
 * and source icon where the preview has none.
 */
#include "ui/expression/preview_footer.h"

#include "style/fonts.h"
#include "style/palette.h"
#include "ui/widgets/emoji_text.h"

namespace ui::expression {

void draw_preview_footer(Ui& ui, const Rect& rect, const Preview& preview) {
  constexpr float LEFT = 64, PICTURE = 28, BEHIND_PICTURE = 36, ICON = 24;
  const auto& colours = palette::current();
  ui.painter().rect(rect, {0, 0, 7, 7}, recessed_fill());
  ui.painter().rect(Rect::from_size(rect.min, {rect.width(), 1}), {}, colours.border);

  const float middle = rect.center().y;
  float left = rect.min.x + LEFT;
  if (!preview.picture.empty()) {
    const Image image{.uri = preview.picture, .size = {PICTURE, PICTURE}, .fit = Image::Inside};
    image.paint(ui, Rect::around({left + PICTURE / 2, middle}, {PICTURE, PICTURE}));
    // The 28 of the picture and a gap of 8, so the text starts at 100 instead of 64.
    left += BEHIND_PICTURE;
  }
  // The source icon is centred 26 from the right edge and 24 wide, so it begins 38 from it; the 48
  // keep a gap of 10 before it.
  const float room = rect.max.x - (preview.source ? 48 : 12) - left;
  const bool has_subtitle = !preview.subtitle.empty();
  paint_line(ui, {left, middle - (has_subtitle ? 7 : 0)}, preview.title, fonts::bold(16), colours.header_primary, room);
  if (has_subtitle)
    paint_line(ui, {left, middle + 11}, preview.subtitle, fonts::plain(12), colours.header_secondary, room);
  if (preview.source)
    paint_section_icon(ui, Rect::around({rect.max.x - 26, middle}, {ICON, ICON}), *preview.source,
                       colours.header_primary, colours.interactive_normal);
}

}
