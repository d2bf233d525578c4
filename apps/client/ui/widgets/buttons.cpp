#include "ui/widgets/buttons.h"

#include <algorithm>

#include "style/fonts.h"
#include "style/palette.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/tooltips.h"

namespace ui {

namespace {

struct ButtonColours {
  Colour fill, hovered, text;
};

Colour darker(Colour colour, float by) {
  return {uint8_t(colour.r * by), uint8_t(colour.g * by), uint8_t(colour.b * by), colour.a};
}

ButtonColours colours_of(ButtonKind kind) {
  const palette::Palette& colours = palette::current();
  switch (kind) {
  case ButtonKind::Primary:
    return {colours.accent, darker(colours.accent, 0.82f), palette::WHITE};
  case ButtonKind::Neutral:
    return {palette::faint(31), palette::faint(51), colours.header_primary};
  case ButtonKind::Danger:
    return {colours.danger, darker(colours.danger, 0.75f), palette::WHITE};
  case ButtonKind::Confirm:
    break;
  }
  return {{36, 128, 70, 255}, {26, 99, 52, 255}, palette::WHITE};
}

Response icon_button_in(Ui& ui, const Response& response, const char* icon, const IconLook& look) {
  const palette::Palette& colours = palette::current();
  const bool hovered = look.enabled && response.hovered();
  if (hovered) ui.painter().rect(response.rect, CornerRadii::same(6), colours.bg_hover);
  const Colour plain = hovered || look.active ? colours.header_primary : colours.interactive_normal;
  paint_icon(ui.painter(), response.rect.center(), icon, look.glyph, look.enabled ? plain : plain.scaled(0.5f));
  if (look.enabled) response.hand();
  if (!look.tooltip.empty()) tooltip(response, look.tooltip);
  response.describe(WidgetNode::Button, look.tooltip.empty() ? std::string_view(icon) : look.tooltip.shown());
  return response;
}

}

Response button(Ui& ui, const Caption& caption, const ButtonLook& look) {
  constexpr float ICON_ROOM = 24;
  const std::string_view text = look.busy ? "…" : caption.shown();
  const FontSpec font = fonts::bold(look.text_size);
  const float icon_room = *look.icon ? ICON_ROOM : 0;
  const float text_width = caption_size(ui.painter(), text, font).x;
  const bool enabled = look.enabled && !look.busy;
  const Response response = ui.allocate({std::max(text_width + icon_room + 32, look.min_size.x), look.min_size.y},
                                        enabled ? Sense::clicks() : Sense::hover());
  response.hand().describe(WidgetNode::Button, caption.shown());
  if (!ui.is_visible(response.rect)) return response;

  const ButtonColours colours = colours_of(look.kind);
  const float strength = look.enabled ? 1 : 0.5f;
  const Colour fill = enabled && response.hovered() ? colours.hovered : colours.fill;
  ui.painter().rect(response.rect, CornerRadii::same(8), fill.scaled(strength));
  const Vec2 center = response.rect.center();
  const Colour text_colour = colours.text.scaled(strength);
  if (icon_room > 0)
    paint_icon(ui.painter(), {center.x - (text_width + icon_room) / 2 + 8, center.y}, look.icon, 16, text_colour);
  ui.painter().text({center.x + icon_room / 2, center.y}, CENTER, text, font, text_colour);
  return response;
}

Response text_link(Ui& ui, const Caption& caption, std::optional<Colour> colour, float text_size) {
  const Colour shown = colour.value_or(palette::current().text_link);
  const FontSpec font = fonts::bold(text_size);
  const Vec2 text = caption_size(ui.painter(), caption.shown(), font);
  const Response response = ui.allocate(text + Vec2{8, 12}, Sense::clicks());
  const Rect painted = ui.painter().text(response.rect.center(), CENTER, caption.shown(), font, shown);
  if (response.hovered()) ui.painter().rect({{painted.min.x, painted.max.y - 1}, painted.max}, {}, shown);
  response.hand().describe(WidgetNode::Link, caption.shown());
  return response;
}

Response icon_button(Ui& ui, const char* icon, const IconLook& look) {
  const Sense sense = look.enabled ? Sense::clicks() : Sense::hover();
  return icon_button_in(ui, ui.allocate({look.box, look.box}, sense), icon, look);
}

Response icon_button_at(Ui& ui, Vec2 center, Id id, const char* icon, const IconLook& look) {
  const Sense sense = look.enabled ? Sense::clicks() : Sense::hover();
  return icon_button_in(ui, ui.interact(Rect::around(center, {look.box, look.box}), id, sense), icon, look);
}

}
