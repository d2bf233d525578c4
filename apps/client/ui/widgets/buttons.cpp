/*
 * Makes and paints the app's buttons, icon buttons and links. The public functions first claim a
 * place, either allocated in the layout or at a given rectangle and id, and hand the response to
 * draw_button or draw_icon_button. These choose colours, paint and describe the control for a
 * screen reader. Buttons that may send a form also go through hold_click, which shares its
 * HeldPress with the rest of the context and can swallow a click and show the button as busy.
 */
#include "ui/widgets/buttons.h"

#include <algorithm>

#include "style/colour_math.h"
#include "style/fonts.h"
#include "style/legible.h"
#include "style/palette.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/fitted_caption.h"
#include "ui/widgets/held_press.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/tooltips.h"

namespace ui {

namespace {

constexpr float LEAST_PADDING = 8, DISABLED = 0.5f;

struct ButtonColours {
  Shades fill;
  Colour ink;
};

// The factor has to lie between 0 and 1, as a larger one could overflow a byte. 200 by 0.75 gives
// 150; the alpha stays as it is.
Colour darker(Colour colour, float by) {
  return {uint8_t(colour.r * by), uint8_t(colour.g * by), uint8_t(colour.b * by), colour.a};
}

ButtonColours colours_of(ButtonKind kind) {
  const palette::Palette& colours = palette::current();
  switch (kind) {
  case ButtonKind::Primary:
    return {{colours.accent, darker(colours.accent, 0.82f)}, palette::WHITE};
  case ButtonKind::Neutral:
    return {{palette::faint(31), palette::faint(51)}, colours.header_primary};
  case ButtonKind::Danger:
    return {{colours.danger, darker(colours.danger, 0.75f)}, palette::WHITE};
  case ButtonKind::Confirm:
    // Leaves the switch for the green pair below, so the function also ends in a return after the
    // switch.
    break;
  }
  return {{{36, 128, 70, 255}, {26, 99, 52, 255}}, palette::WHITE};
}

// A button that waits for an answer keeps the focus, for whatever replaces it or for another try.
Sense sense_of(const ButtonLook& look) {
  // Disabled is asked first and so wins over busy. A busy button can hold the focus but takes no
  // clicks.
  return !look.enabled ? Sense::hover() : look.busy ? Sense{.focusable = true} : Sense::clicks();
}

Sense clicks_if(bool enabled) {
  return enabled ? Sense::clicks() : Sense::hover();
}

// Only the painted text turns into dots. Widths and the screen reader's description go on using
// the caption.
std::string_view text_of(const Caption& caption, const ButtonLook& look) {
  return look.busy ? "…" : caption.shown();
}

FontSpec font_of(const ButtonLook& look) {
  return look.bold ? fonts::bold(look.text_size) : fonts::medium(look.text_size);
}

// A button keeps its width while it waits for an answer, so that nothing beside it moves.
float contents_width(Ui& ui, const Caption& caption, const ButtonLook& look) {
  return caption_size(ui.painter(), caption.shown(), font_of(look)).x + (*look.icon ? look.icon_room : 0);
}

// Holds back a click that would send a form before everything is pasted into it. Neutral buttons send nothing.
Response hold_click(Ui& ui, const Response& response, ButtonKind kind) {
  HeldPress& held = held_press(ui.ctx());
  if (kind == ButtonKind::Neutral || !held.form_waits || !response.clicked()) return response;
  // Remembers which button was pressed; draw_button compares this id to show the button as busy.
  held.control = response.id;
  response.request_focus();
  // The caller gets a response that only senses hovering, under an id of its own, so its clicked()
  // is false and nothing is sent yet.
  return ui.interact(response.rect, response.id.with("held"), Sense::hover());
}

void paint_button(Ui& ui, const Response& response, const Caption& caption, const ButtonLook& look) {
  const ButtonColours colours = colours_of(look.kind);
  // Lights up only if it can be clicked, so disabled and busy buttons keep their resting fill
  // under the pointer.
  const Colour fill = look.fill.value_or(colours.fill).when(response.sense.click && is_lit(response));
  ui.painter().rect(response.rect, CornerRadii::same(8), fill.scaled(look.enabled ? 1 : DISABLED), look.line);
  const Colour ink = caption_colour(look);
  const float icon_room = *look.icon ? look.icon_room : 0;
  const Vec2 center = response.rect.center();
  // Moving the words right by half the icon's room centres icon and words together. A button 120
  // wide with an icon room of 24 leaves 120 - 24 - 16 = 80 for the words.
  const Rect words = paint_fitted_caption(ui, center + Vec2{icon_room / 2, 0}, CENTER, text_of(caption, look),
                                          font_of(look), ink, response.rect.width() - icon_room - 2 * LEAST_PADDING);
  // Placed from where the words really begin, so the icon stays beside them when they are short.
  // The 8 is half the icon's size, because icons are painted by their centre.
  if (*look.icon) paint_icon(ui.painter(), {words.min.x - icon_room + 8, center.y}, look.icon, 16, ink);
}

Response draw_button(Ui& ui, const Response& response, const Caption& caption, ButtonLook look) {
  response.hand().describe(WidgetNode::Button, caption.shown());
  const Response heard = hold_click(ui, response, look.kind);
  // Has to follow hold_click, which may have just recorded this button. That way the dots appear
  // in the same frame as the click.
  look.busy |= held_press(ui.ctx()).control == response.id;
  if (ui.is_visible(response.rect)) paint_button(ui, response, caption, look);
  return heard;
}

Response draw_icon_button(Ui& ui, const Response& response, const char* icon, const IconLook& look) {
  const palette::Palette& colours = palette::current();
  // An active button looks as if the pointer were on it; a disabled one never lights up, even when
  // active.
  const bool lit = look.enabled && (look.active || is_lit(response));
  const Colour fill = look.fill.value_or(Shades{.lit = colours.bg_hover}).when(lit);
  const Colour plain = colours.interactive_normal.scaled(look.enabled ? 1 : 0.5f);
  const Colour ink = look.ink.value_or(Shades{plain, colours.header_primary}).when(lit);
  ui.painter().rect(response.rect, CornerRadii::same(look.radius), fill, look.line);
  paint_icon(ui.painter(), response.rect.center(), icon, look.glyph, ink);
  if (look.enabled) response.hand();
  if (!look.tooltip.empty()) tooltip(response, look.tooltip);
  // An icon says nothing to a screen reader, so the name falls back to the tooltip and, failing
  // that, to the icon's own string.
  const Caption& name = look.name.empty() ? look.tooltip : look.name;
  return response.describe(WidgetNode::Button, name.empty() ? std::string_view(icon) : name.shown());
}

void paint_underline(Painter& painter, const Rect& text, Colour colour) {
  painter.rect({{text.min.x, text.max.y - 1}, text.max}, {}, colour);
}

}

Colour caption_colour(const ButtonLook& look) {
  const ButtonColours colours = colours_of(look.kind);
  const Colour ink = look.ink.value_or(colours.ink);
  // Fully transparent ink is returned untouched, so that a caption hidden on purpose is not made
  // legible.
  if (look.enabled || ink.a == 0) return ink;
  // A disabled fill is half see-through, so the ink is judged against what shows: the faded fill
  // over the hardest ground.
  const Colour ground =
      colour_math::over(look.fill.value_or(colours.fill).rest.scaled(DISABLED), palette::hardest_ground());
  return palette::legible(ink.scaled(DISABLED), ground);
}

Response button(Ui& ui, const Caption& caption, const ButtonLook& look) {
  const Vec2 size{button_width(ui, caption, look), look.min_size.y};
  return draw_button(ui, ui.allocate(size, sense_of(look)), caption, look);
}

float button_width(Ui& ui, const Caption& caption, const ButtonLook& look) {
  // Adds 16 on either side of the contents. A caption of 50 with an icon room of 24 gives 106,
  // unless the minimum width is larger.
  return std::max(contents_width(ui, caption, look) + 32, look.min_size.x);
}

// The rectangle is the caller's and does not grow with the caption, which is fitted into it.
// button_width tells beforehand what a caption would need.
Response button_at(Ui& ui, const Rect& rect, Id id, const Caption& caption, const ButtonLook& look) {
  return draw_button(ui, ui.interact(rect, id, sense_of(look)), caption, look);
}

Response icon_button(Ui& ui, const char* icon, const IconLook& look) {
  return draw_icon_button(ui, ui.allocate(look.size, clicks_if(look.enabled)), icon, look);
}

Response icon_button_at(Ui& ui, const Rect& rect, Id id, const char* icon, const IconLook& look) {
  return draw_icon_button(ui, ui.interact(rect, id, clicks_if(look.enabled)), icon, look);
}

Response close_button_at(Ui& ui, const Rect& rect, Id id, IconLook look) {
  // A tooltip already serves as the name, so the default is for a button with neither. The look is
  // taken by value so that it can be filled in here.
  if (look.name.empty() && look.tooltip.empty()) look.name = "Close";
  return icon_button_at(ui, rect, id, icons::CLOSE, look);
}

Response back_button(Ui& ui) {
  const palette::Palette& colours = palette::current();
  const Response response = ui.allocate({90, 28}, Sense::clicks());
  const Colour ink = is_lit(response) ? colours.interactive_hover : colours.interactive_normal;
  const Vec2 left{response.rect.min.x, response.rect.center().y};
  paint_icon(ui.painter(), left + Vec2{8, 0}, icons::BACK, 12, ink);
  ui.painter().text(left + Vec2{22, 0}, LEFT_CENTER, i18n::translate("BACK"), fonts::bold(13), ink);
  return response.hand().describe(WidgetNode::Button, i18n::translate("BACK"));
}

Response text_link(Ui& ui, const Caption& caption, std::optional<Colour> colour, float text_size,
                   std::optional<Colour> ground) {
  // The colour is adjusted to the ground given, or to the hardest one if the caller names none.
  const Colour shown =
      palette::legible(colour.value_or(palette::current().text_link), ground.value_or(palette::hardest_ground()));
  const FontSpec font = fonts::bold(text_size);
  const Vec2 text = caption_size(ui.painter(), caption.shown(), font);
  // The extra 12 makes the link easier to hit without widening it. The underline uses the painted
  // words' rectangle instead, so it stays close to them.
  const Response response = ui.allocate(text + Vec2{0, 12}, Sense::clicks());
  const Rect painted = ui.painter().text(response.rect.center(), CENTER, caption.shown(), font, shown);
  if (is_lit(response)) paint_underline(ui.painter(), painted, shown);
  return response.hand().describe(WidgetNode::Link, caption.shown());
}

// Shown as a label so that it flows with the text around it. The colour is used as given, without
// the adjustment text_link makes.
Response inline_link(Ui& ui, const Caption& caption, const FontSpec& font, Colour colour) {
  const Response link =
      Label{.text = Text(caption.shown()).font(font).colour(colour), .sense = Sense::clicks()}.show(ui);
  if (is_lit(link)) paint_underline(ui.painter(), link.rect, colour);
  return link.hand().describe(WidgetNode::Link, caption.shown());
}

}
