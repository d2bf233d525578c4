#include <cmath>

#include "local/prefs/applied.h"
#include "style/fonts.h"
#include "style/legible.h"
#include "style/palette.h"
#include "ui/widgets/fitted_caption.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/menu.h"
#include "ui/widgets/shades.h"

namespace ui::menu {

namespace {

constexpr Colour DANGER_TEXT{251, 155, 152, 255};
constexpr float INSET = 8, ICON_ROOM = 28, TO_MARK = 18;

float row_height(const RowLook& look) {
  if (!look.description.empty()) return 52;
  const bool has_more = *look.icon || look.mark != Mark::None || look.opens;
  const float density = 6 * (float(prefs::applied().appearance.ui_density) - float(prefs::Density::Default));
  return (has_more ? 36 : 34) + density;
}

struct RowColours {
  Colour text, glyphs;
};

RowColours colours_of(const RowLook& look, bool hovered) {
  const palette::Palette& colours = palette::current();
  if (!look.enabled) {
    const Colour faint = palette::faded(colours.text_muted, 0.6f);
    return {faint, faint};
  }
  if (look.danger) {
    const Colour red = hovered ? palette::WHITE : colours.light ? colours.danger_text : DANGER_TEXT;
    return {red, red};
  }
  return {colours.header_primary, hovered ? colours.header_primary : colours.interactive_normal};
}

void paint_check(Painter& painter, Vec2 at, bool on) {
  constexpr float BOX = 18;
  const Rect box = Rect::around(at, {BOX, BOX});
  if (on) {
    painter.rect(box, CornerRadii::same(4), palette::current().accent);
    paint_icon(painter, at, icons::CHECK, 11, palette::WHITE);
  } else {
    painter.rect(box.grown(-1.5f), CornerRadii::same(3), {}, {1.5f, palette::faint(163)});
  }
}

void paint_radio(Painter& painter, Vec2 at, bool on) {
  if (on) {
    painter.circle(at, 9, palette::current().accent);
    painter.circle(at, 3.5f, palette::WHITE);
  } else {
    painter.circle(at, 8.25f, {}, {1.5f, palette::faint(163)});
  }
}

}

Response row(Ui& ui, const Caption& caption, const RowLook& look) {
  const palette::Palette& colours = palette::current();
  const Response row =
      ui.allocate({ui.available_width(), row_height(look)}, look.enabled ? Sense::clicks() : Sense::hover());
  if (look.enabled) row.hand();
  row.describe(look.mark == Mark::Radio   ? WidgetNode::Radio
               : look.mark == Mark::Check ? WidgetNode::Checkbox
                                          : WidgetNode::Button,
               caption.shown(),
               look.mark == Mark::None ? ""
               : look.on               ? "on"
                                       : "off");

  const bool hovered = look.enabled && (is_lit(row) || (look.opens && look.on));
  Painter painter = ui.painter_at(row.rect);
  if (hovered) painter.rect(row.rect, CornerRadii::same(4), look.danger ? colours.danger : colours.bg_hover);
  const RowColours shown = colours_of(look, hovered);
  float x = row.rect.min.x + INSET;
  const float middle = row.rect.center().y;
  if (*look.icon) {
    paint_icon(painter, {x + 10, middle}, look.icon, 20, shown.glyphs);
    x += ICON_ROOM;
  }
  const bool has_mark = look.mark != Mark::None || look.opens;
  const float room = row.rect.max.x - (has_mark ? ICON_ROOM : INSET) - x;
  const Id menu = ui.layer().id.with("captions");  // rows with and without icons share one text size
  paint_fitted_caption(ui, {x, look.description.empty() ? middle : row.rect.min.y + 17}, LEFT_CENTER, caption.shown(),
                       fonts::medium(14), shown.text, room, menu);
  if (!look.description.empty())
    paint_fitted_caption(ui, {x, row.rect.min.y + 35}, LEFT_CENTER, look.description.shown(), fonts::plain(12),
                         colours.text_muted, room, menu);

  const Vec2 mark{row.rect.max.x - TO_MARK, middle};
  const Colour lit = colours.light ? colours.header_primary : palette::WHITE;
  if (look.opens)
    paint_icon(painter, mark, icons::SUBMENU, 20, hovered ? lit : colours.text_muted);
  else if (look.mark == Mark::Check)
    paint_check(painter, mark, look.on);
  else if (look.mark == Mark::Radio)
    paint_radio(painter, mark, look.on);
  return row;
}

void separator(Ui& ui) {
  ui.space(8);
  const float y = std::round(ui.cursor().y);
  ui.painter().rect(Rect::from_size({ui.cursor().x, y}, {ui.available_width(), 1}), {}, palette::current().border);
  ui.space(1 + 9);
}

}
