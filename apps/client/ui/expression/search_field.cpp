/*
 * Draws a search field with a magnifier, a text edit and, once there is text, a button that clears
 * it. The text belongs to the caller and is edited in place through the reference in SearchField,
 * while the answer tells what happened to it in this frame.
 */
#include "ui/expression/search_field.h"

#include "style/fonts.h"
#include "style/palette.h"
#include "ui/expression/sections.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/icons.h"

namespace ui::expression {
namespace {

constexpr float CLEAR_BUTTON = 22;

bool draw_clear_button(Ui& ui, Vec2 center, Id id) {
  const auto& colours = palette::current();
  const IconLook look{
      .glyph = 10, .name = "Clear", .fill = NO_FILL, .ink = Shades{colours.text_muted, colours.interactive_hover}};
  return close_button_at(ui, Rect::around(center, {CLEAR_BUTTON, CLEAR_BUTTON}), id, look).clicked();
}

}

SearchAnswer draw_search_field(Ui& ui, const Rect& rect, const SearchField& field) {
  const auto& colours = palette::current();
  // The text edit gets this same id, which lets the border ask for its focus before the edit
  // itself is drawn.
  const Id id = Id::of("expression_search", field.id);
  const float middle = rect.center().y;
  ui.painter().rect(rect, CornerRadii::same(8), recessed_fill(),
                    {1, ui.ctx().has_focus(id) ? colours.accent : colours.border});
  paint_icon(ui.painter(), {rect.min.x + 16, middle}, icons::SEARCH, 14, colours.text_muted);

  const FontSpec font = fonts::plain(15);
  const float line = ui.ctx().row_height(font);
  // The clear button is 22 wide and centred 20 from the edge, so it begins 31 from it; the text
  // stops at 36.
  const float right = rect.max.x - 8 - (field.text.empty() ? 0 : 28);
  const Rect room{{rect.min.x + 28, middle - line / 2 - 2}, {right, middle + line / 2 + 2}};
  SearchAnswer answer;
  ui.child({.rect = room, .id = id.with("room")}, [&](Ui& ui) {
    const TextEdit edit{.text = field.text,
                        .name = field.hint.shown(),
                        .id = id,
                        .width = room.width(),
                        .font = font,
                        .colour = colours.text_normal,
                        .hint = Text(field.hint.shown()).colour(colours.text_muted)};
    const Response response = edit.show(ui);
    answer.changed = response.changed();
    // Losing the focus to a click elsewhere is no submission; Enter must be pressed in the same
    // frame.
    answer.submitted = response.lost_focus() && ui.input().key_pressed(Key::Enter);
    if (field.takes_focus || !ui.ctx().focused()) response.request_focus();
  });
  if (!field.text.empty() && draw_clear_button(ui, {rect.max.x - 20, middle}, id.with("clear"))) {
    field.text.clear();
    ui.ctx().request_focus(id);
    // The edit has already given its response, so a change made by the button must be reported
    // here.
    answer.changed = true;
  }
  return answer;
}

}
