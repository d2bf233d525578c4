/*
 * Draws a list of roles or members beside an editor and keeps it in view while the page scrolls.
 * The list sits in a child area with a place of its own, and the editor is indented past it. A
 * click is only reported after both are drawn, so the caller decides what to do with it.
 */
#include "ui/server_settings/role_column.h"

#include <algorithm>
#include <cmath>

#include "style/colour_math.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "ui/settings_frame/paged_list.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/label.h"
#include "ui/widgets/list_rows.h"

namespace ui::server_settings {
namespace {

constexpr float ROW = 34;

bool draw_entry(Ui& ui, const ColumnEntry& entry, bool selected) {
  const palette::Palette& colours = palette::current();
  const Response row =
      list_row(ui, {.name = entry.name, .height = ROW, .selected = selected, .radius = 6, .fill = faint_when_lit()});
  const Vec2 left{row.rect.min.x, row.rect.center().y};
  ui.painter().circle(left + Vec2{16, 0}, 6, role_colour(entry.colour));
  paint_line(ui, left + Vec2{30, 0}, entry.name, selected ? fonts::medium(14.5f) : fonts::plain(14.5f),
             selected ? colours.interactive_active : colours.interactive_normal, row.rect.width() - 34);
  // A click on the selected row is dropped, so callers don't select it again.
  return row.clicked() && !selected;
}

Rect place_in_view(const Ui& ui, float width) {
  constexpr float ABOVE = 20, BELOW = 84, LOWEST = 160;  // room for the unsaved-changes bar
  // In a clip area from 0 to 600 with the cursor scrolled to -300, the top stays at 20 and the
  // height is 600 - 84 - 20 = 496.
  const float top = std::max(ui.cursor().y, ui.clip_rect().min.y + ABOVE);
  return Rect::from_size({ui.cursor().x, top}, {width, std::max(ui.clip_rect().max.y - BELOW - top, LOWEST)});
}

}

Colour role_colour(uint32_t rgb) {
  return colour_math::from_rgb(rgb ? rgb : DEFAULT_ROLE_COLOUR);
}

std::optional<Snowflake> draw_beside_column(Ui& ui, const RoleColumn& column, Body column_head, Body editor) {
  const float whole = ui.available_width();
  // Narrow pages shrink the column: a width of 180 becomes 160 when 500 are available.
  const float width = std::min(column.width, std::round(whole * 0.32f));
  std::optional<Snowflake> clicked;
  ui.child({.rect = place_in_view(ui, width), .layout = Layout::column(), .id = ui.id().with("column")}, [&](Ui& ui) {
    column_head(ui);
    ScrollArea{.id = ui.id().with("entries")}.show(ui, [&](Ui& ui) {
      // Rows are placed by this one height, so `draw_entry` must use the same.
      settings_frame::visible_rows(ui, column.entries.size(), ROW, [&](Ui& ui, size_t row) {
        const ColumnEntry& entry = column.entries[row];
        if (draw_entry(ui, entry, entry.id == column.selected)) clicked = entry.id;
      });
    });
  });
  ui.indent(width + column.gap, [&](Ui& ui) {
    ui.set_width(whole - width - column.gap);
    editor(ui);
  });
  return clicked;
}

void line_below_row(Ui& ui) {
  ui.space(2);
  separator(ui, 0);
  ui.space(14);
}

}
