#include "ui/chat/message/reactions_row.h"

#include <fmt/format.h>

#include "app/messages/message_actions.h"
#include "app/pages.h"
#include "discord/routes/reactions.h"
#include "store/channels.h"
#include "store/message_rights.h"
#include "store/names.h"
#include "style/accent.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "text/emoji/emoji.h"
#include "toolkit/groups.h"
#include "ui/chat/actions/message_menu.h"
#include "ui/chat/actions/reactions_list.h"
#include "ui/expression/emoji_popout.h"
#include "ui/expression/frequent_emoji.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/icons.h"

namespace ui::chat {
namespace {

struct ChipLook {
  Colour fill, border, text;
};
constexpr ChipLook PLAIN{{19, 18, 17, 31}, {}, {171, 172, 178, 255}};
constexpr ChipLook HOVERED{{25, 24, 23, 41}, {6, 6, 6, 10}, {251, 251, 251, 255}};
constexpr ChipLook MINE{{47, 19, 7, 61}, palette::ACCENT, {185, 200, 255, 255}};

// The usual colours are made for dark themes. On a light one the numbers couldn't be read.
Colour count_colour(const ChipLook& look, bool mine) {
  const auto& colours = palette::current();
  if (!colours.light) return look.text;
  return mine ? colours.text_link : colours.text_muted;
}

std::string label_of(const ReactionEmoji& emoji) {
  if (emoji.id) return ":" + emoji.name + ":";
  const auto shortcode = emoji::shortcode_for(emoji.name);
  return shortcode ? fmt::format(":{}:", *shortcode) : emoji.name;
}

// The first three names, for the reaction's hover card. They are requested again when the count changes.
std::vector<std::string> who_reacted(App& app, const Message& message, const Reaction& reaction) {
  const auto users =
      app::load(app, routes::who_reacted(message.channel_id, message.id, reaction.emoji, 3), reaction.count);
  std::vector<std::string> names;
  if (!users) return names;
  const auto guild = store::guild_of(app.store(), message);
  for (const User& user : *users)
    if (const auto name = store::name_in(app.store(), guild, {}, user); !name.empty()) names.emplace_back(name);
  return names;
}

std::string joined(const std::vector<std::string>& names) {
  return fmt::format("{}", fmt::join(names, ", "));
}

std::string names_text(const std::vector<std::string>& names, size_t others) {
  using i18n::translate_format;
  if (others == 1) return translate_format("{names} and 1 other", {{"names", joined(names)}});
  if (others > 1) return translate_format("{names} and {k} others", {{"names", joined(names)}, {"k", others}});
  if (names.size() == 1) return names[0];
  if (names.size() == 2) return translate_format("{a} and {b}", {{"a", names[0]}, {"b", names[1]}});
  return translate_format("{a}, {b} and {c}", {{"a", names[0]}, {"b", names[1]}, {"c", names[2]}});
}

std::string card_text(App& app, const Message& message, const Reaction& reaction) {
  const std::string label = label_of(reaction.emoji);
  const auto names = who_reacted(app, message, reaction);
  if (names.empty()) return label;
  const size_t others = reaction.count > names.size() ? reaction.count - names.size() : 0;
  return i18n::translate_format("{who} reacted with {label}", {{"who", names_text(names, others)}, {"label", label}});
}

// The id contains the layer, too, since a dialog may show the same message above the chat.
Id card_id(const Ui& ui, const Message& message, const ReactionEmoji& emoji) {
  return ui.layer().id.with("reactors_card", message.id, emoji.id, emoji.name);
}

// The hover card stays while the pointer moves from the chip onto it.
bool wants_card(App& app, Ui& ui, const Response& chip, Id card) {
  constexpr float BETWEEN = 10;
  if (is_message_menu_open(app) || is_reactions_list_open(app)) return false;
  if (chip.hovered()) return true;
  if (!ui.ctx().layer_visible({Order::Tooltip, card}, false, true)) return false;
  const auto rect = ui.ctx().area_rect(card);
  const auto pointer = ui.input().pointer.latest_pos;
  return rect && pointer && rect->grown(0, BETWEEN).contains(*pointer);
}

void draw_card(App& app, Ui& ui, const Message& message, const Reaction& reaction, const Rect& chip) {
  constexpr float WIDTH = 256, PICTURE = 32;
  const auto& colours = palette::current();
  const Area area{.id = card_id(ui, message, reaction.emoji),
                  .order = Order::Tooltip,
                  .pos = Vec2{chip.center().x, chip.min.y - 8},
                  .pivot = CENTER_BOTTOM,
                  .constrain = true};
  const Frame frame{.inner = Margin::same(16),
                    .corners = CornerRadii::same(4),
                    .fill = colours.gradient ? colours.bg_floating : colours.bg_window,
                    .line = {1, colours.border},
                    .shadow = {.offset = {0, 8}, .blur = 16, .colour = palette::black(60)}};
  area.show(ui.ctx(), [&](Ui& ui) {
    const Response card = frame.show(ui, [&](Ui& ui) {
      ui.set_width(WIDTH);
      ui.row([&](Ui& ui) {
        ui.spacing().x = 12;
        Image{.uri = reaction_picture(reaction.emoji, 96), .size = {PICTURE, PICTURE}, .fit = Image::Inside}.show(ui);
        const float room = WIDTH - PICTURE - ui.spacing().x;
        ui.label(ui.painter().layout(card_text(app, message, reaction), fonts::medium(14), colours.text_normal, room));
      });
    });
    if (card.interact({.click = true}).hand().clicked())
      app.later([channel = message.channel_id, id = message.id, emoji = reaction.emoji](App& app) {
        open_reactions_list(app, channel, id, emoji);
      });
  });
}

Rect draw_chip(App& app, Ui& ui, const Message& message, const Reaction& reaction) {
  constexpr float HEIGHT = 30, EMOJI = 20;
  const GalleyRef count = ui.painter().layout(std::to_string(reaction.count), fonts::bold(14), {});
  const Response chip = ui.allocate({count->rect.width() + 40, HEIGHT}, Sense::clicks());
  const ChipLook& look = reaction.me ? MINE : is_lit(chip) ? HOVERED : PLAIN;
  ui.painter().rect(chip.rect.grown(-1), CornerRadii::same(7), look.fill, {1, look.border});

  const float middle = chip.rect.center().y;
  const Rect emoji = Rect::around({chip.rect.min.x + 17, middle}, {EMOJI, EMOJI});
  const std::string picture = reaction_picture(reaction.emoji, 48);
  if (!picture.empty()) Image{.uri = picture}.paint(ui, emoji);
  const Colour number = count_colour(look, reaction.me);
  ui.painter().galley({emoji.max.x + 6, middle - count->rect.height() / 2}, count, number, number);

  chip.hand().describe(WidgetNode::Toggle, label_of(reaction.emoji), reaction.me ? "on" : "off");
  speak_as(ui.ctx(), chip, reaction.emoji.name);
  if (chip.clicked())
    app.later([channel = message.channel_id, id = message.id, emoji = reaction.emoji](App& app) {
      react(app, channel, id, emoji);
    });
  if (wants_card(app, ui, chip, card_id(ui, message, reaction.emoji))) draw_card(app, ui, message, reaction, chip.rect);
  return chip.rect;
}

// "Add Reaction" takes no room in the layout, so that nothing moves when it appears or disappears.
void draw_add_button(App& app, Ui& ui, const Message& message, const Rect& chips, const Rect& last_chip) {
  constexpr float WIDTH = 26, GAP = 4;
  const Rect row = Rect{chips.min, chips.max + Vec2{GAP + WIDTH, 0}}.grown(2);
  if (!ui.pointer_over(row) || is_message_menu_open(app)) return;
  if (!store::can_react(app.store(), message)) return;
  const auto& colours = palette::current();
  const Rect rect = Rect::from_size({last_chip.max.x + GAP, last_chip.min.y}, {WIDTH, last_chip.height()});
  const IconLook look{.glyph = 16,
                      .tooltip = "Add Reaction",
                      .fill = NO_FILL,
                      .ink = Shades{colours.interactive_normal, colours.interactive_hover}};
  if (icon_button_at(ui, rect, ui.id().with("add_reaction"), icons::EMOJI, look).clicked())
    app.later([channel = message.channel_id, id = message.id, at = Vec2{rect.max.x, rect.min.y}](App& app) {
      expression::ask_for_reaction(app, channel, id, at);
    });
}

}

void draw_reactions(App& app, Ui& ui, const Message& message) {
  if (message.reactions.empty()) return;
  ui.space(2);
  Rect last;
  const Response row = ui.wrapping_row([&](Ui& ui) {
    ui.spacing() = {4, 4};
    for (const Reaction& reaction : message.reactions) last = draw_chip(app, ui, message, reaction);
  });
  draw_add_button(app, ui, message, row.rect, last);
}

void react(App& app, Snowflake channel, Snowflake message, const ReactionEmoji& emoji) {
  if (!emoji.id) expression::note_emoji_used(app, emoji.name);
  app::toggle_reaction(app, channel, message, emoji);
}

}
