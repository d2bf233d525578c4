#include "ui/widgets/list_rows.h"

#include "style/fonts.h"
#include "style/palette.h"
#include "ui/widgets/fitted_caption.h"
#include "ui/widgets/icons.h"

namespace ui {

Shades faint_when_lit() {
  return {.lit = palette::current().bg_hover.scaled(0.5f)};
}

Response list_row(Ui& ui, const ListRow& look) {
  const Vec2 size{ui.available_width(), look.height};
  const Sense sense = look.enabled ? Sense::clicks() : Sense::hover();
  const Response row = look.id ? ui.interact(ui.allocate(size).rect, *look.id, sense) : ui.allocate(size, sense);
  const bool tells_state = look.kind == WidgetNode::Radio || look.kind == WidgetNode::Checkbox;
  row.describe(look.kind, look.name, look.selected ? "on" : tells_state ? "off" : "");
  if (look.enabled) row.hand();

  const palette::Palette& colours = palette::current();
  const Colour selected = look.selected ? look.selected_fill.value_or(colours.bg_selected) : Colour{};
  const Colour fill = selected != Colour{}
                          ? selected
                          : look.fill.value_or(Shades{.lit = colours.bg_hover}).when(look.enabled && is_lit(row));
  if ((fill != Colour{} || look.line.width > 0) && ui.is_visible(row.rect))
    ui.painter().rect(row.rect.grown(-look.inset.x, -look.inset.y), CornerRadii::same(look.radius), fill, look.line);
  return row;
}

Response fold_row(Ui& ui, Id id, const Caption& title, bool is_open) {
  const Response row = list_row(ui, {.name = title.shown(), .id = id, .height = 30});
  const Colour ink = palette::current().header_secondary;
  const Vec2 left{row.rect.min.x, row.rect.center().y};
  paint_icon(ui.painter(), left + Vec2{10, 0}, is_open ? icons::CHEVRON_DOWN : icons::CHEVRON_RIGHT, 12, ink);
  paint_fitted_caption(ui, left + Vec2{24, 0}, LEFT_CENTER, title.shown(), fonts::medium(14), ink,
                       row.rect.width() - 24);
  return row;
}

}
