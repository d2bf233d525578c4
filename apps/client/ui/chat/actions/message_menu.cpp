#include "ui/chat/actions/message_menu.h"

#include "app/mailbox.h"
#include "app/messages/mention_names.h"
#include "app/messages/message_actions.h"
#include "app/messages/picture_copy.h"
#include "app/messages/read_marks.h"
#include "app/messages/send_message.h"
#include "app/settings/plugin_effects.h"
#include "app/settings/plugins.h"
#include "app/toasts.h"
#include "base/text/characters.h"
#include "local/prefs/chat.h"
#include "media/emoji_images.h"
#include "platform/speech.h"
#include "store/message_rights.h"
#include "store/message_words.h"
#include "store/messages.h"
#include "store/permissions.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "ui/chat/actions/confirm_dialog.h"
#include "ui/chat/actions/reactions_list.h"
#include "ui/chat/actions/share_dialog.h"
#include "ui/chat/message/author.h"
#include "ui/context_menu/context_menu.h"
#include "ui/embeds/embed_card.h"
#include "ui/expression/emoji_popout.h"
#include "ui/expression/frequent_emoji.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/label.h"
#include "ui/widgets/remote_image.h"
#include "ui/widgets/shades.h"

namespace ui::chat {
namespace {

using context_menu::copy_item, context_menu::MenuItems;

constexpr std::string_view ID = "message_menu";
constexpr size_t QUICK_REACTIONS = 4;

void draw_quick_reactions(App& app, Ui& ui, Snowflake channel, Snowflake message) {
  constexpr Vec2 CELL{46.5f, 44};
  ui.row([&](Ui& ui) {
    ui.spacing().x = 6;
    for (const std::string& emoji : expression::frequent_emoji(app, QUICK_REACTIONS)) {
      const Response cell = ui.allocate(CELL, Sense::clicks());
      const auto& colours = palette::current();
      ui.painter().rect(cell.rect, CornerRadii::same(8), is_lit(cell) ? colours.bg_hover : colours.bg_secondary);
      const float side = is_lit(cell) ? 26 : 24;
      Image{.uri = emoji::image_url(emoji)}.paint(ui, Rect::around(cell.rect.center(), {side, side}));
      cell.hand().describe(WidgetNode::Button, emoji);
      if (!cell.clicked()) continue;
      app.later([=](App& app) {
        expression::note_emoji_used(app, emoji);
        app::add_reaction(app, channel, message, {.name = emoji});
      });
      popout::close(ui);
    }
  });
  ui.space(6);
}

// The picker opens beside this row.
void draw_add_reaction(App& app, Ui& ui, Snowflake channel, Snowflake message) {
  const Response row = menu::row(ui, "Add Reaction", {.icon = icons::EMOJI, .opens = true});
  if (!row.clicked()) return;
  const Vec2 at{row.rect.max.x + 8, row.rect.min.y};
  app.later([=](App& app) { expression::ask_for_reaction(app, channel, message, at); });
  popout::close(ui);
}

MenuItems reactions(App& app, const Message& message) {
  if (!store::can_react(app.store(), message)) return {};
  const Snowflake channel = message.channel_id, id = message.id;
  return {{.label = "React", .draw = [=, &app](Ui& ui) { draw_quick_reactions(app, ui, channel, id); }},
          {.label = "Add Reaction", .icon = icons::EMOJI, .draw = [=, &app](Ui& ui) {
             draw_add_reaction(app, ui, channel, id);
           }}};
}

MenuItems answers(App& app, const Message& message) {
  const Snowflake channel = message.channel_id, id = message.id;
  MenuItems group;
  if (store::can_edit(app.store(), message))
    group.push_back(
        {.label = "Edit Message", .action = [=](App& app) { app::start_edit(app, channel, id); }, .icon = icons::EDIT});
  if (store::can_answer(app.store(), message))
    group.push_back(
        {.label = "Reply", .action = [=](App& app) { app::start_reply(app, channel, id); }, .icon = icons::REPLY});
  if (store::can_forward(app.store(), message))
    group.push_back({.label = "Forward",
                     .action = [=](App& app) { share_dialog::forward(app, channel, id); },
                     .icon = icons::FORWARD_MESSAGE});
  return group;
}

void tell_not_spoken(App& app, const base::Error& error) {
  app::toast_error(app, i18n::translate_format("Couldn't start text-to-speech: {e}", {{"e", error.text}}));
}

void speak_message(App& app, Snowflake channel, Snowflake id) {
  const Message* message = store::message(app.store(), channel, id);
  if (!message) return;
  const std::string text = i18n::translate_format(
      "{who} said {text}", {{"who", author_name(app.store(), *message)}, {"text", message->content}});
  const auto failed = [post = app::mailbox(app)](const base::Error& error) {
    post([error](App& app) { tell_not_spoken(app, error); });
  };
  const auto started = platform::speak(text, app.state<prefs::Chat>().tts_rate, failed);
  if (!started) tell_not_spoken(app, started.error());
}

// Applications write into cards what people would write into the message. The message's own text keeps the codes of its
// mentions, so that it can be pasted into the message box. The texts of cards are copied as they show.
std::string text_to_copy(const store::Store& store, Message message) {
  if (!message.message_snapshots.empty()) return message.message_snapshots.front().message.content;  // was forwarded
  std::string text = message.content;
  if (!message.author.bot) return text;
  for (Embed& embed : message.embeds) embed.footer = {{.text = embeds::footer_text(embed)}};
  for (const std::string_view words : store::card_texts(message))
    if (!text::trim(words).empty())
      text.append(text.empty() ? "" : "\n").append(app::with_names(store, message, words));
  return text;
}

MenuItems marks(App& app, const Message& message) {
  const Snowflake channel = message.channel_id, id = message.id;
  MenuItems group{copy_item("Copy Text", text_to_copy(app.store(), message), icons::COPY)};
  if (!message.reactions.empty())
    group.push_back({.label = "View Reactions",
                     .action = [=](App& app) { open_reactions_list(app, channel, id); },
                     .icon = icons::EMOJI});
  if (!store::is_live(message)) return group;
  if (store::can_pin_messages(app.store(), channel))
    group.push_back({.label = message.pinned ? "Unpin Message" : "Pin Message",
                     .action = [=, pin = !message.pinned](App& app) { ask_to_pin(app, channel, id, pin); },
                     .icon = message.pinned ? icons::UNPIN : icons::PIN});
  group.push_back({.label = "Mark Unread",
                   .action = [=](App& app) { app::mark_unread_from(app, channel, id); },
                   .icon = icons::MARK_UNREAD});
  group.push_back({.label = "Copy Message Link",
                   .action = [=](App& app) { app::copy_message_link(app, channel, id); },
                   .icon = icons::LINK});
  group.push_back({.label = "Speak Message",
                   .action = [=](App& app) { speak_message(app, channel, id); },
                   .icon = icons::SOUND_ON});
  return group;
}

MenuItems removal(App& app, const Message& message) {
  if (!store::can_delete(app.store(), message)) return {};
  return {{.label = "Delete Message",
           .action = [channel = message.channel_id, id = message.id](App& app) { ask_to_delete(app, channel, id); },
           .icon = icons::DELETE,
           .danger = true}};
}

MenuItems of_plugins(App& app, const Message& message) {
  MenuItems group;
  for (const auto& [plugin, item] : collect_message_menu_items(app::plugin_host(app), message))
    group.push_back({.label = item.label,
                     .action = [=, channel = message.channel_id, id = message.id](
                                   App& app) { app::run_plugin_message_action(app, channel, id, plugin, item.action); },
                     .icon = icons::PLUGIN,
                     .danger = item.danger});
  constexpr std::string_view HEADING = "  PLINDOR";
  const auto draw_heading = [=](Ui& ui) { label(ui, HEADING, fonts::bold(10.5f), palette::current().text_muted); };
  if (!group.empty()) group.insert(group.begin(), {.label = HEADING, .draw = draw_heading});
  return group;
}

MenuItems picture(App& app) {
  const auto target = image_menu_target(app.ctx());
  if (!target) return {};
  const auto copy = [address = target->address](App& app) { app::copy_picture(app, address); };
  const auto save = [address = target->address](App& app) { app::save_picture(app, address); };
  return {{.label = "Copy Image", .action = copy, .icon = icons::COPY},
          {.label = "Save Image", .action = save, .icon = icons::DOWNLOAD}};
}

MenuItems picture_link(App& app) {
  const auto target = image_menu_target(app.ctx());
  if (!target || !target->link.starts_with("http")) return {};  // the demo's pictures have no web address
  const auto open = [link = target->link](App& app) { app.ctx().open_url(link); };
  return {copy_item("Copy Link", target->link, icons::LINK),
          {.label = "Open Link", .action = open, .icon = icons::OPEN_OUTSIDE}};
}

// A menu that was opened while the message was being sent keeps its rows when the message arrives.
MenuItems items(App& app, Snowflake channel, Snowflake id, bool is_copy) {
  const Message* known = store::message(app.store(), channel, id);
  if (!known) return {};
  Message message = app::with_own_changes(app, *known).value_or(*known);
  message.pending |= is_copy;
  return menu::grouped<app::Action>({reactions(app, message),
                                     answers(app, message),
                                     marks(app, message),
                                     removal(app, message),
                                     of_plugins(app, message),
                                     picture(app),
                                     picture_link(app),
                                     {copy_item("Copy Message ID", to_string(id), icons::COPY_ID)}});
}

}

void open_message_menu(App& app, Snowflake channel, Snowflake message, Vec2 at) {
  take_image_target(app.ctx());
  const Message* known = store::message(app.store(), channel, message);
  const bool is_copy = known && known->pending;
  context_menu::open(
      app, {.id = ID, .at = at, .width = 220}, [=](App& app) { return items(app, channel, message, is_copy); },
      app::Lives::Channel);
}

bool is_message_menu_open(App& app) {
  return context_menu::is_open(app, ID);
}

}
