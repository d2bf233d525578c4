#include <algorithm>

#include <fmt/format.h>
#include <fmt/ranges.h>

#include "app/account/account_switch.h"
#include "app/account/session.h"
#include "app/desktop/leaving.h"
#include "app/messages/chat_orders.h"
#include "app/messages/drafts.h"
#include "app/messages/message_actions.h"
#include "app/messages/read_marks.h"
#include "app/messages/send_message.h"
#include "app/people/friend_changes.h"
#include "app/settings/notification_settings.h"
#include "discord/testing/furniture.h"
#include "store/channel_tree.h"
#include "store/channels.h"
#include "store/message_rights.h"
#include "store/messages.h"
#include "store/names.h"
#include "store/permissions.h"
#include "testing/convergence/steps.h"
#include "testing/convergence/words.h"

namespace testing::convergence {
namespace {

using discord::testing::KITCHEN, discord::testing::WORKSHOP;

std::string name_of(const Actor& actor, Snowflake channel) {
  return fmt::format("{} ({})", store::channel_name(actor.store(), channel), channel.value);
}

// The open channel, if it holds messages.
std::optional<Snowflake> chat(const Actor& actor) {
  const auto open = actor.open_channel();
  const store::Channel* channel = open ? store::channel(actor.store(), *open) : nullptr;
  return channel && holds_messages(channel->type) ? open : std::nullopt;
}

std::optional<Snowflake> chat_to_write_in(const Actor& actor) {
  const auto open = chat(actor);
  return open && store::can_send_messages(actor.store(), *open) ? open : std::nullopt;
}

bool is_mine(const Actor& actor, const store::Message& message) {
  return message.author.id == actor.id;
}

// One of the newest messages that the client shows and that meets the condition. Null: there is none.
template <class Condition> const store::Message* shown_message(const Actor& actor, Dice& dice, Condition is_meant) {
  constexpr size_t NEWEST = 10;
  const auto open = chat(actor);
  const store::HistoryState* history = open ? store::history(actor.store(), *open) : nullptr;
  std::vector<const store::Message*> all;
  if (history)
    for (const store::Message& message : history->messages)
      if (!message.pending && !message.failed && is_meant(message)) all.push_back(&message);
  return all.empty() ? nullptr : all[all.size() - 1 - dice.below(std::min(all.size(), NEWEST))];
}

const store::Message* shown_message(const Actor& actor, Dice& dice) {
  return shown_message(actor, dice, [](auto&) { return true; });
}

std::string opens_a_channel(Stage&, Actor& actor, Dice& dice) {
  const store::Store& store = actor.store();
  std::vector<std::pair<std::optional<Snowflake>, Snowflake>> all;
  for (const auto& [id, guild] : store->guilds)
    for (const auto& entry : store::guild_channel_tree(store, id))
      if (entry.kind != store::ChannelTreeEntry::Category && !is_voice(entry.type)) all.push_back({id, entry.id});
  for (const Snowflake id : store::conversations(store)) all.push_back({std::nullopt, id});
  for (const auto& [id, channel] : store->channels)
    if (is_thread(channel.type) && store::can_view_channel(store, id)) all.push_back({channel.guild_id, id});
  if (all.empty()) return "";
  std::ranges::sort(all);
  const auto& [guild, channel] = dice.one_of(all);
  app::open_view(actor.app(), guild, channel);
  actor.has_moved();
  return "opens " + name_of(actor, channel);
}

std::string opens_a_server_or_the_friends(Stage&, Actor& actor, Dice& dice) {
  const bool wants_friends = dice.once_in(2);
  const Snowflake guild = dice.once_in(2) ? KITCHEN : WORKSHOP;
  if (!wants_friends && !actor.store()->guilds.contains(guild)) return "";  // the list of servers doesn't show it
  if (wants_friends)
    app::open_home_page(actor.app(), app::HomePage::Friends);
  else
    app::open_guild(actor.app(), guild);
  actor.has_moved();
  return wants_friends ? "opens the friends" : "opens a server";
}

std::string goes_back_or_forward(Stage&, Actor& actor, Dice& dice) {
  dice.once_in(2) ? app::go_back(actor.app()) : app::go_forward(actor.app());
  actor.has_moved();
  return "goes back or forward";
}

std::string starts_anew(Stage& stage, Actor& actor, Dice&) {
  actor.start_anew(stage.server);
  return "quits and starts anew";
}

std::string reloads_the_account(Stage& stage, Actor& actor, Dice&) {
  stage.server.settle();
  app::reload_account(actor.app());
  actor.has_begun_anew();
  std::erase_if(actor.sent, [&](const Actor::Typed& typed) { return !stage.passed_on.contains(typed.text); });
  return "reloads the account";
}

std::string goes_to_the_other_account(Stage& stage, Actor& actor, Dice&) {
  using Use = backend::commands::FindLogin::Use;
  const auto& session = actor.app().state<app::Session>();
  const discord::testing::Person& other = stage.server.person(actor.other_name);
  const discord::model::AccountId account{session.server, other.id};
  const backend::events::LoginFound kept{{{account}, Use::SwitchTo, session.number}, account, other.token};
  actor.app().later([=](app::App& app) { app::login_found(app, kept); });
  actor.client->frame();
  actor.has_changed_account();
  return "comes from the other account";
}

// The user isn't asked first, so no word may be lost.
std::string logs_out_and_in(Stage& stage, Actor& actor, Dice& dice) {
  stage.server.settle();
  app::App& app = actor.app();
  app::log_out(app);
  const bool is_asked = !app.state<app::Leaving>().endings.empty();
  if (is_asked) {
    const bool stays = dice.once_in(2);
    app::answer_leaving(app, !stays);
    if (stays) return "wants to log out, and stays when asked";
  }
  stage.server.settle();
  app::login_with_token(app, stage.server.person(actor.name).token, stage.world().address);
  auto words = std::move(actor.words);
  actor.has_begun_anew();
  if (!is_asked) actor.words = std::move(words);
  std::erase_if(actor.sent, [&](const Actor::Typed& typed) { return !stage.passed_on.contains(typed.text); });
  std::erase_if(actor.pasted, [&](const LatePaste& late) { return late.account == actor.id; });
  return is_asked ? "logs out though asked, and in again" : "logs out and in again";
}

std::string looks_away_or_back(Stage&, Actor& actor, Dice& dice) {
  const bool comes_back = dice.once_in(2);
  actor.client->screen.event(toolkit::event::WindowFocus{comes_back});
  return comes_back ? "comes back to the window" : "looks at another window";
}

std::string changes_a_friendship(Stage& stage, Actor& actor, Dice& dice) {
  const Snowflake other = stage.server.person(dice.once_in(2) ? "dan" : "eve").id;
  if (other == actor.id) return "";
  const size_t lot = dice.below(3);
  const bool asks = !dice.once_in(3);
  if (lot == 0) app::change_friendship(actor.app(), other, asks, "Friends");
  if (lot == 1) app::block_user(actor.app(), other);
  if (lot == 2) app::unblock_user(actor.app(), other);
  return fmt::format("{} {}",
                     lot == 0   ? (asks ? "asks for a friendship with" : "ends a friendship with")
                     : lot == 1 ? "blocks"
                                : "unblocks",
                     other.value);
}

std::string mutes_the_kitchen(Stage&, Actor& actor, Dice& dice) {
  if (!actor.store()->guilds.contains(KITCHEN)) return "";
  discord::routes::GuildNotificationChanges changes;
  changes.mute = discord::routes::Mute{.muted = dice.once_in(2), .seconds = -1};
  app::change_server_notifications(actor.app(), KITCHEN, changes);
  return changes.mute->muted ? "mutes the kitchen" : "unmutes the kitchen";
}

std::string sends(Stage& stage, Actor& actor, Dice&) {
  const auto open = chat_to_write_in(actor);
  if (!open) return "";
  const std::string text = stage.new_text("mine") + ".";
  if (!app::send_message(actor.app(), *open, text)) return "";  // the account isn't loaded yet
  actor.reply = {};
  actor.sent.push_back({*open, text});
  return fmt::format("sends \"{}\" in {}", text, name_of(actor, *open));
}

std::string sends_a_file(Stage& stage, Actor& actor, Dice&) {
  const auto open = chat_to_write_in(actor);
  if (!open) return "";
  const std::string text = stage.new_text("attached") + ".";
  if (!app::send_message(actor.app(), *open, text, {{"list.txt", std::make_shared<const std::string>("bread, salt")}}))
    return "";  // the account isn't loaded yet
  actor.reply = {};
  actor.sent.push_back({*open, text});
  return fmt::format("sends a file with \"{}\" in {}", text, name_of(actor, *open));
}

// Types into the message box and sends. Text that is already there is sent along.
std::string types_and_sends(Stage& stage, Actor& actor, Dice&) {
  const auto open = chat_to_write_in(actor);
  const auto waits_here = [&](const LatePaste& paste) { return known_by_now(stage, actor, paste.channel) == open; };
  if (std::ranges::any_of(actor.pasted, waits_here)) return "";
  if (!open || !app::draft(actor.app(), *open).text.empty() || actor.app().state<app::EditorInUse>().message) return "";
  if (!click_into_message_box(actor)) return "";
  const std::string text = stage.new_text("typed") + ".";
  actor.client->screen.type(text);
  actor.client->frame();
  actor.client->screen.key(toolkit::Key::Enter);
  actor.client->frame();
  actor.reply = {};
  actor.sent.push_back({*open, text});
  return fmt::format("types and sends \"{}\" in {}", text, name_of(actor, *open));
}

std::string leaves_a_draft(Stage& stage, Actor& actor, Dice&) {
  const auto open = chat_to_write_in(actor);
  if (!open) return "";
  const std::string text = stage.new_text("draft") + ".";
  if (!app::draft(actor.app(), *open).text.empty()) return "";
  app::draft(actor.app(), *open).text = text;
  actor.words.push_back({*open, text});
  return fmt::format("leaves \"{}\" in the message box of {}", text, name_of(actor, *open));
}

std::string begins_a_reply(Stage&, Actor& actor, Dice& dice) {
  const auto* message = shown_message(actor, dice, [&](auto& one) { return store::can_answer(actor.store(), one); });
  if (!message) return "";
  actor.reply = message->id;
  app::start_reply(actor.app(), *chat(actor), *actor.reply);
  return fmt::format("begins a reply to {}", actor.reply->value);
}

std::string begins_an_edit(Stage& stage, Actor& actor, Dice& dice) {
  const store::Message* message = shown_message(actor, dice, [&](auto& one) { return is_mine(actor, one); });
  if (!message) return "";
  actor.edit = {*chat(actor), message->id, stage.new_text("edited") + "."};
  app::start_edit(actor.app(), actor.edit->channel, actor.edit->message);
  std::string& typed = app::draft(actor.app(), actor.edit->channel).edits.at(actor.edit->message).text;
  forget_words_in(actor, std::exchange(typed, actor.edit->text));
  // An edit that was saved before its paste had arrived is opened again, unsent.
  if (toolkit::waiting_fields(actor.app().ctx()).erase(app::edit_field(actor.edit->message)))
    std::erase_if(actor.saved_edits, [&](const Actor::Edit& one) { return one.message == actor.edit->message; });
  return fmt::format("edits {} to \"{}\"", actor.edit->message.value, actor.edit->text);
}

std::string saves_the_edit(Stage&, Actor& actor, Dice&) {
  if (!actor.edit || !app::open_edit(actor.app(), actor.edit->channel, actor.edit->message)) return "";
  const Actor::Edit edit = *std::exchange(actor.edit, {});
  std::erase_if(actor.saved_edits, [&](const Actor::Edit& one) { return one.message == edit.message; });
  actor.saved_edits.push_back(edit);
  app::save_edit(actor.app(), edit.channel, edit.message);
  return fmt::format("saves the edit of {}", edit.message.value);
}

std::string deletes(Stage&, Actor& actor, Dice& dice) {
  const store::Message* message =
      shown_message(actor, dice, [&](auto& one) { return actor.name == "ana" || is_mine(actor, one); });
  if (!message) return "";
  const Snowflake id = message->id;
  std::erase_if(actor.sent, [&](const Actor::Typed& typed) { return typed.text == message->content; });
  const auto& edits = app::draft(actor.app(), *chat(actor)).edits;  // an edit that is being saved is lost, too
  if (const auto edit = edits.find(id); edit != edits.end()) forget_words_in(actor, edit->second.text);
  if (actor.edit && actor.edit->message == id) actor.edit = {};
  app::delete_message(actor.app(), *chat(actor), id);
  return fmt::format("deletes {}", id.value);
}

std::string toggles_a_reaction(Stage&, Actor& actor, Dice& dice) {
  const store::Message* message = shown_message(actor, dice);
  if (!message) return "";
  const Snowflake id = message->id;
  app::toggle_reaction(actor.app(), *chat(actor), id, {.name = "🐙"});
  return fmt::format("toggles 🐙 on {}", id.value);
}

std::string votes(Stage&, Actor& actor, Dice& dice) {
  const store::Message* message = shown_message(actor, dice, [](auto& one) { return one.poll.has_value(); });
  if (!message) return "";
  const Snowflake id = message->id;
  std::vector<uint32_t> answers;
  if (!dice.once_in(4)) answers.push_back(uint32_t(1 + dice.below(3)));
  app::vote(actor.app(), *chat(actor), id, answers);
  return fmt::format("votes for [{}] in {}", fmt::join(answers, ""), id.value);
}

std::string pins_or_unpins(Stage&, Actor& actor, Dice& dice) {
  const store::Message* message = shown_message(actor, dice);
  if (!message || !store::can_pin_messages(actor.store(), *chat(actor))) return "";
  const bool pins = !message->pinned;
  const Snowflake id = message->id;
  app::pin_message(actor.app(), *chat(actor), id, pins);
  return fmt::format("{} {}", pins ? "pins" : "unpins", id.value);
}

std::string scrolls(Stage&, Actor& actor, Dice& dice) {
  if (!chat(actor)) return "";
  const bool goes_up = !dice.once_in(4);
  actor.client->screen.move({700, 400});
  actor.client->screen.wheel({0, goes_up ? 4000.f : -9000.f});
  return goes_up ? "scrolls up" : "scrolls down";
}

std::string jumps_to_a_message(Stage& stage, Actor& actor, Dice& dice) {
  const auto open = chat(actor);
  if (!open || !stage.world().channels.contains(*open)) return "";
  const auto& messages = stage.server.channel(*open).messages;
  if (messages.empty()) return "";
  const Snowflake id = discord::testing::id_of(dice.one_of(messages)["id"]);
  app::jump_to_message(actor.app(), *open, id);
  return fmt::format("jumps to {}", id.value);
}

std::string marks_unread(Stage&, Actor& actor, Dice& dice) {
  const store::Message* message = shown_message(actor, dice);
  if (!message) return "";
  const Snowflake id = message->id;
  app::mark_unread_from(actor.app(), *chat(actor), id);
  return fmt::format("marks unread from {}", id.value);
}

std::string marks_read(Stage&, Actor& actor, Dice&) {
  const auto open = chat(actor);
  if (!open) return "";
  app::mark_channel_read(actor.app(), *open);
  return "marks read " + name_of(actor, *open);
}

constexpr Doing DOINGS[] = {
    {60, opens_a_channel},
    {10, opens_a_server_or_the_friends},
    {12, goes_back_or_forward},
    {4, starts_anew},
    {2, reloads_the_account},
    {4, goes_to_the_other_account},
    {3, logs_out_and_in},
    {10, looks_away_or_back},
    {30, changes_a_friendship},
    {5, mutes_the_kitchen},
    {30, sends},
    {5, sends_a_file},
    {10, types_and_sends},
    {10, leaves_a_draft},
    {20, begins_a_reply},
    {20, begins_an_edit},
    {15, saves_the_edit},
    {10, deletes},
    {20, toggles_a_reaction},
    {20, votes},
    {10, pins_or_unpins},
    {30, scrolls},
    {20, jumps_to_a_message},
    {10, marks_unread},
    {10, marks_read},
};

}

std::span<const Doing> doings_of_users() {
  return DOINGS;
}

}
