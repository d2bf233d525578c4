/*
 * Draws selectable rows with a title and a wrapped explanation below it. Both kinds of card lay
 * the explanation out first, because its height decides the height of the row, and then paint over
 * the row that was reserved. A radio card only reports its response, while a check card flips the
 * caller's value itself.
 */
#include "ui/server_settings/option_cards.h"

#include <algorithm>

#include "style/fonts.h"
#include "style/legible.h"
#include "style/palette.h"
#include "ui/widgets/check_boxes.h"
#include "ui/widgets/fitted_caption.h"
#include "ui/widgets/list_rows.h"

namespace ui::server_settings {
namespace {

// `beside` is the width that the text can't use. With 400 available and 60 beside, it wraps at
// 340; in a very narrow space it still gets 80.
GalleyRef explanation(Ui& ui, const Option& option, float beside) {
  return ui.painter().layout(option.text.shown(), fonts::plain(13), palette::current().text_muted,
                             std::max(ui.available_width() - beside, 80.f));
}

}

Response radio_card(Ui& ui, const Option& option, bool selected) {
  const palette::Palette& colours = palette::current();
  const GalleyRef text = explanation(ui, option, 60);
  // The text starts 34 below the top, so 46 extra leaves 12 beneath it.
  const Response card = list_row(ui, {.name = option.title.shown(),
                                      .height = text->rect.height() + 46,
                                      .selected = selected,
                                      .enabled = option.enabled,
                                      .kind = WidgetNode::Radio,
                                      .radius = 8,
                                      .fill = Shades{palette::faint(15), palette::faint(31)},
                                      .selected_fill = palette::faint(41)});
  Painter painter = ui.painter();
  // Has to come before the mark, title and text, which are all painted with this painter.
  if (!option.enabled) painter.multiply_opacity(palette::legible_opacity(colours.text_muted, 0.5f));
  const Vec2 mark = card.rect.min + Vec2{22, 22};
  painter.circle(mark, 9, {}, {2, selected ? colours.header_primary : colours.interactive_normal});
  if (selected) painter.circle(mark, 5, colours.header_primary);
  painter.text(mark + Vec2{22, 0}, LEFT_CENTER, option.title.shown(), fonts::plain(15), colours.header_primary);
  painter.galley(card.rect.min + Vec2{44, 34}, text, colours.text_muted);
  ui.space(8);
  return card;
}

void check_card(Ui& ui, const Option& option, bool& on) {
  const palette::Palette& colours = palette::current();
  const GalleyRef text = explanation(ui, option, 36);
  const Response card = list_row(ui, {.name = option.title.shown(),
                                      .height = text->rect.height() + 26,
                                      .selected = on,
                                      .enabled = option.enabled,
                                      .kind = WidgetNode::Checkbox,
                                      .fill = Shades{},
                                      .selected_fill = Colour{}});
  // Flipped before the box is painted, so the new state shows in the same frame.
  if (card.clicked()) on = !on;
  const Vec2 corner = card.rect.min;
  paint_check_box(ui.painter(), Rect::from_size(corner + Vec2{0, 1}, {22, 22}), on, option.enabled);
  // The title starts 34 from the left and must fit in the rest of the card's width.
  paint_fitted_caption(ui, corner + Vec2{34, 12}, LEFT_CENTER, option.title.shown(), fonts::bold(15),
                       colours.header_primary, card.rect.width() - 34);
  ui.painter().galley(corner + Vec2{34, 26}, text, colours.text_muted);
  ui.space(14);
}

}
