#include "ui/sidebar/server_menu_rows.h"

#include "style/fonts.h"
#include "style/legible.h"
#include "style/palette.h"
#include "ui/widgets/fitted_caption.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/list_rows.h"
#include "ui/widgets/name_tags.h"

namespace ui::sidebar {
namespace {

Response place_row(Ui& ui, const context_menu::MenuItem& item) {
  const Colour lit = item.danger ? palette::current().danger.scaled(0.15f) : palette::faint(41);
  const Response row = list_row(ui, {.name = item.label.shown(), .height = 32, .fill = Shades{.lit = lit}});
  if (item.mark == menu::Mark::Check) row.describe(WidgetNode::Checkbox, item.label.shown(), item.on ? "on" : "off");
  return row;
}

Colour ink_of(const Response& row, bool danger = false) {
  const auto& colours = palette::current();
  return danger ? palette::legible(colours.danger) : is_lit(row) ? colours.header_primary : colours.interactive_normal;
}

void paint_check(Painter& painter, Vec2 center, bool on) {
  const Rect box = Rect::around(center, {18, 18});
  if (!on)
    return painter.rect(box.grown(-1.5f), CornerRadii::same(3), {}, {1.5f, palette::current().interactive_normal});
  painter.rect(box, CornerRadii::same(4), palette::current().accent);
  paint_icon(painter, center, icons::CHECK, 11, palette::WHITE);
}

}

bool server_menu_row(Ui& ui, const context_menu::MenuItem& item) {
  constexpr float LABEL_LEFT = 32;
  const Response row = place_row(ui, item);
  const bool has_check = item.mark == menu::Mark::Check;
  const Colour ink = ink_of(row, item.danger);
  const Vec2 left{row.rect.min.x, row.rect.center().y};
  paint_icon(ui.painter(), left + Vec2{14, 0}, item.icon, 18, ink);
  paint_fitted_caption(ui, left + Vec2{LABEL_LEFT, 0}, LEFT_CENTER, item.label.shown(), fonts::medium(14), ink,
                       row.rect.width() - LABEL_LEFT - (has_check ? 44 : 12));
  if (has_check) paint_check(ui.painter(), {row.rect.max.x - 16, left.y}, item.on);
  return row.clicked();
}

bool server_tag_row(Ui& ui, const WornTag& tag) {
  const Caption title = "Server Tag";
  const Response row = place_row(ui, {.label = title});
  const float middle = row.rect.center().y;
  const float left = paint_server_tag(ui, {row.rect.min.x + 8, middle}, tag) + 8;
  paint_fitted_caption(ui, {left, middle}, LEFT_CENTER, title.shown(), fonts::medium(14), ink_of(row),
                       row.rect.max.x - 12 - left);
  return row.clicked();
}

void server_menu_separator(Ui& ui) {
  const Rect room = ui.allocate({ui.available_width(), 9}).rect;
  ui.painter().rect(room.grown(-6, -4), {}, palette::current().border);
}

}
