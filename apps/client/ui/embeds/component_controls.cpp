#include "ui/embeds/component_controls.h"

#include <algorithm>
#include <cmath>

#include "discord/model/type_numbers.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "ui/interactions/interactions.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/remote_image.h"
#include "ui/widgets/shades.h"
#include "ui/widgets/waiting_dots.h"

namespace ui::embeds {
namespace {

using interactions::Waiting;

constexpr float EMOJI = 19;

struct Look {
  Colour fill, hovered, line, text;
};

Look look_of(uint8_t style) {
  constexpr Colour STRONG_LINE{20, 20, 20, 20}, PALE{251, 251, 251, 255};
  const Colour accent = palette::current().accent;
  switch (style) {
  case button_style::PRIMARY: {
    const auto darker = [](uint8_t channel) { return uint8_t(channel * 0.86f); };
    return {accent, {darker(accent.r), darker(accent.g), darker(accent.b), accent.a}, STRONG_LINE, palette::WHITE};
  }
  case button_style::SUCCESS:
    return {{0, 134, 58, 255}, {1, 112, 49, 255}, STRONG_LINE, palette::WHITE};
  case button_style::DANGER:
    return {{210, 45, 57, 255}, {180, 34, 44, 255}, STRONG_LINE, palette::WHITE};
  default:
    return {palette::faint(31), palette::faint(51), palette::faint(10),
            palette::current().light ? palette::current().header_primary : PALE};
  }
}

struct Content {
  std::string emoji;
  std::string_view label;
  bool leads_out = false;
  float width = 0;
};

Content content_of(Ui& ui, const Component& button) {
  Content content{emoji_picture(button.emoji), button.label, button.style == button_style::LINK};
  if (!content.label.empty()) content.width = caption_size(ui.painter(), content.label, fonts::medium(14)).x;
  if (!content.emoji.empty()) content.width += content.label.empty() ? EMOJI : EMOJI + 4;
  if (content.leads_out) content.width += 20;
  return content;
}

void paint_content(Ui& ui, Vec2 center, const Content& content, Colour colour, float strength) {
  float x = center.x - content.width / 2;
  if (!content.emoji.empty()) {
    const Rect box = Rect::from_size({x, center.y - EMOJI / 2}, {EMOJI, EMOJI});
    Image{.uri = content.emoji, .tint = palette::WHITE.scaled(strength)}.paint(ui, box);
    x += content.label.empty() ? EMOJI : EMOJI + 4;
  }
  if (!content.label.empty())
    x = ui.painter().text({x, center.y}, LEFT_CENTER, content.label, fonts::medium(14), colour).max.x;
  if (content.leads_out) paint_icon(ui.painter(), {x + 12, center.y}, icons::OPEN_OUTSIDE, 13, colour);
}

}

void draw_component_button(App& app, Ui& ui, const Message& message, const Component& button) {
  constexpr float HEIGHT = 32;
  const bool is_link = button.style == button_style::LINK;
  const Waiting waiting = is_link ? Waiting::No : interactions::waiting(app, message.id, button.custom_id);
  const bool enabled = !button.disabled && waiting == Waiting::No;
  const float strength = enabled ? 1 : 0.5f;
  const Content content = content_of(ui, button);
  const float least = content.label.empty() ? 44 : 60;
  const Response response =
      ui.allocate({std::max(std::ceil(24 + content.width), least), HEIGHT}, enabled ? Sense::clicks() : Sense::hover());
  response.cursor(enabled ? CursorShape::PointingHand : CursorShape::NotAllowed);
  response.describe(is_link ? WidgetNode::Link : WidgetNode::Button,
                    button.label.empty() ? button.custom_id : button.label);

  const Look look = look_of(button.style.value_or(button_style::SECONDARY));
  const Colour fill = enabled && is_lit(response) ? look.hovered : look.fill;
  ui.painter().rect(response.rect, CornerRadii::same(8), fill.scaled(strength), {1, look.line.scaled(strength)});
  if (waiting == Waiting::ForThis)
    paint_waiting_dots(ui, response.rect.center(), look.text);
  else
    paint_content(ui, response.rect.center(), content, look.text.scaled(strength), strength);

  if (!response.clicked()) return;
  if (is_link) {
    if (!button.url.empty()) ui.ctx().open_url(button.url);
    return;
  }
  app.later([use = interactions::Use{message.channel_id, message.id, component_type::BUTTON, button.custom_id}](
                App& app) { interactions::use_component(app, use); });
}

std::string emoji_picture(const std::optional<ReactionEmoji>& emoji) {
  return emoji ? emoji_image_url(emoji->id, emoji->name, emoji->animated).value_or("") : "";
}

}
