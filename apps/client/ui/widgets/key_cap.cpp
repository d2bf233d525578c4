#include "ui/widgets/key_cap.h"

#include "style/fonts.h"
#include "style/palette.h"

namespace ui {

Response key_cap(Ui& ui, std::string_view key) {
  const Colour ink = palette::current().header_primary;
  const GalleyRef text = ui.painter().layout(key, fonts::bold(12), ink);
  const Response cap = ui.allocate({text->rect.width() + 16, 26});
  ui.painter().rect(cap.rect, CornerRadii::same(5), palette::faint(41));
  ui.painter().rect({cap.rect.min, cap.rect.max - Vec2{0, 3}}, CornerRadii::same(5), palette::faint(31));
  ui.painter().galley(cap.rect.center() - text->rect.size() / 2 - Vec2{0, 1}, text, ink);
  return cap;
}

}
