/*
 * Draws a text as a key of a keyboard. The widget allocates as much room as key_cap_width measures
 * and then paints into it. The measuring and the painting lay the text out through the same
 * helper, so the room and the cap agree.
 */
#include "ui/widgets/key_cap.h"

#include "style/fonts.h"
#include "style/palette.h"

namespace ui {
namespace {

constexpr float HEIGHT = 26;

GalleyRef cap_text(const Painter& painter, std::string_view key) {
  return painter.layout(key, fonts::bold(12), palette::current().header_primary);
}

}

Response key_cap(Ui& ui, std::string_view key) {
  const Response cap = ui.allocate({key_cap_width(ui.painter(), key), HEIGHT});
  paint_key_cap(ui.painter(), cap.rect.min, key);
  return cap;
}

float key_cap_width(const Painter& painter, std::string_view key) {
  // 8 on each side of the text.
  return cap_text(painter, key)->rect.width() + 16;
}

Rect paint_key_cap(Painter& painter, Vec2 left_top, std::string_view key) {
  const GalleyRef text = cap_text(painter, key);
  const Rect cap = Rect::from_size(left_top, {key_cap_width(painter, key), HEIGHT});
  painter.rect(cap, CornerRadii::same(5), palette::faint(41));
  // Ends 3 above the bottom, so that the first fill shows below it as the edge of the key.
  painter.rect({cap.min, cap.max - Vec2{0, 3}}, CornerRadii::same(5), palette::faint(31));
  // Raised by 1, since the middle of this upper face lies above the middle of the cap.
  painter.galley(cap.center() - text->rect.size() / 2 - Vec2{0, 1}, text, palette::current().header_primary);
  return cap;
}

}
