/*
 * Paints the pieces from which the settings tables are put together: a header, ruled rows, text
 * and uploader cells, and a delete button. A caller allocates a row first and then places cells
 * over the rectangle it gets back, so backgrounds come before contents.
 */
#include "ui/server_settings/row_table.h"

#include <algorithm>

#include <fmt/format.h>

#include "style/fonts.h"
#include "style/palette.h"
#include "toolkit/widgets.h"
#include "ui/widgets/avatar.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/fitted_caption.h"
#include "ui/widgets/icons.h"

namespace ui::server_settings {

void table_header(Ui& ui, std::initializer_list<TableColumn> columns) {
  constexpr float SMALLEST = 10, GAP = 4;
  const Rect header = ui.allocate({ui.available_width(), 26}).rect;
  // The room ends 4 before the nearest column to the right, in whatever order the columns are
  // given, or at the table's edge. With columns at 0 and 200 in a width of 500, they get 196 and
  // 300.
  const auto room = [&](const TableColumn& column) {
    float right = header.width();
    for (const TableColumn& other : columns)
      if (other.left > column.left) right = std::min(right, other.left - GAP);
    return right - column.left;
  };
  // Shrinks by one from 12 until every caption fits, but not below 10. Captions are measured after
  // translation, since their length depends on the language.
  FontSpec font = fonts::bold(12);  // one size for all
  const auto fits = [&](const TableColumn& column) {
    return caption_size(ui.painter(), i18n::translate(column.caption), font).x <= room(column);
  };
  while (font.size > SMALLEST && !std::ranges::all_of(columns, fits)) --font.size;
  for (const TableColumn& column : columns)
    paint_fitted_caption(ui, {header.min.x + column.left, header.center().y}, LEFT_CENTER,
                         i18n::translate(column.caption), font, palette::current().header_secondary, room(column));
  paint_rule_below(ui, header);
}

TableRow table_row(Ui& ui, float height) {
  const Response row = ui.allocate({ui.available_width(), height});
  if (row.contains_pointer()) ui.painter().rect(row.rect.grown(0, -2), CornerRadii::same(6), palette::faint(15));
  paint_rule_below(ui, row.rect);
  return {row.rect, row.contains_pointer()};
}

void paint_cell(Ui& ui, Vec2 left_center, std::string_view text, float width) {
  paint_line(ui, left_center, text, fonts::plain(14), palette::current().text_normal, width);
}

void paint_uploader(Ui& ui, Vec2 left_center, const std::optional<User>& user, float width) {
  constexpr float AVATAR = 24, TO_NAME = AVATAR + 8;
  // Without a user the cell stays empty.
  if (!user) return;
  const std::string_view name = display_name(*user);
  paint_avatar(ui, Rect::around(left_center + Vec2{AVATAR / 2, 0}, {AVATAR, AVATAR}), avatar_url(*user, 64), name);
  paint_cell(ui, left_center + Vec2{TO_NAME, 0}, name, width - TO_NAME);
}

void paint_rule_below(Ui& ui, const Rect& rect) {
  // The line is the last unit inside the rectangle, so it takes no space of its own and the next
  // row doesn't cover it.
  ui.painter().rect({{rect.min.x, rect.max.y - 1}, rect.max}, {}, palette::current().border);
}

bool delete_button(Ui& ui, Id id, const DeleteButton& button) {
  constexpr float RADIUS = 12;
  // Returns before there is a button, so a deletion under way can't be started again.
  if (button.is_busy) {
    paint_spinner(ui, Rect::around(button.center, {14, 14}));
    return false;
  }
  const Colour danger = palette::current().danger;
  // In an unlit row the button still exists but rests in default colours, so the keyboard can
  // reach it and it then fills with the danger colour.
  const IconLook look{.glyph = 10,
                      .tooltip = button.tooltip,
                      .name = std::string(button.what).append(": ").append(i18n::translate(button.tooltip)),
                      .fill = Shades{button.is_row_lit ? palette::faint(31) : Colour{}, danger},
                      .ink = Shades{button.is_row_lit ? danger : Colour{}, palette::WHITE},
                      .radius = RADIUS};
  return icon_button_at(ui, Rect::around(button.center, {2 * RADIUS, 2 * RADIUS}), id, icons::CLOSE, look).clicked();
}

}
