#include <algorithm>

#include <fmt/format.h>

#include "app/account/account_switch.h"
#include "app/messages/drafts.h"
#include "app/messages/message_actions.h"
#include "app/messages/send_message.h"
#include "discord/testing/records.h"
#include "store/channels.h"
#include "testing/convergence/steps.h"
#include "testing/convergence/words.h"
#include "ui/chat/new_thread_panel.h"

namespace testing::convergence {
namespace {

using toolkit::Key;

std::string types_words(Stage& stage, Actor& actor, Dice& dice) {
  std::string told;
  for (size_t left = 1 + dice.below(3); left > 0; --left) {
    const std::string word = stage.new_text("w") + ".";
    type_word(stage, actor, word);
    told += " " + word;
  }
  return "types" + told;
}

std::string presses(Actor& actor, Key key, toolkit::Modifiers modifiers = {}) {
  actor.client->screen.key(key, modifiers);
  actor.client->frame();
  return fmt::format("presses {}", key == Key::Enter ? "Enter" : key == Key::Escape ? "Escape" : "Up");
}

std::string presses_enter(Stage&, Actor& actor, Dice&) {
  actor.reply = {};
  actor.edit = {};
  if (ui::chat::new_thread::is_open(actor.app())) actor.may_be_moved = true;
  return presses(actor, Key::Enter);
}

// Then moves to the end, so that later typing doesn't land in the middle of a word.
std::string presses_up(Stage&, Actor& actor, Dice&) {
  const std::string told = presses(actor, Key::ArrowUp);
  presses(actor, Key::End, {.ctrl = true, .command = true});
  return told;
}

// Discards what was typed into an editor.
std::string presses_escape(Stage&, Actor& actor, Dice&) {
  const auto edited = actor.app().state<app::EditorInUse>().message;
  const auto open = actor.open_channel();
  if (edited && open)
    if (const app::Edit* edit = app::open_edit(actor.app(), *open, *edited)) forget_words_in(actor, edit->text);
  actor.reply = {};
  actor.edit = {};
  return presses(actor, Key::Escape);
}

// Half the time, begins a second thread before the first one exists.
std::string begins_threads(Stage& stage, Actor& actor, Dice& dice) {
  const auto open = actor.open_channel();
  const store::Channel* channel = open ? store::channel(actor.store(), *open) : nullptr;
  if (!channel || channel->type != discord::model::ChannelType::Text) return "";
  std::string told;
  for (size_t left = 1 + dice.below(2); left > 0; --left) {
    ui::chat::new_thread::open(actor.app(), *open);
    actor.client->frame();
    actor.client->frame();
    const std::string text = stage.new_text("begun") + ".";
    actor.client->screen.type(text);
    actor.client->frame();
    if (!app::draft(actor.app(), *open).thread.message.contains(text)) return "opens the form of a new thread";
    actor.first_messages.push_back({*open, text});
    actor.client->screen.key(Key::Enter);
    actor.client->frame();
    actor.client->frame();
    if (ui::chat::new_thread::is_open(actor.app())) presses_escape(stage, actor, dice);
    told += " \"" + text + "\"";
  }
  actor.may_be_moved = true;
  return "begins threads with" + told;
}

std::string clicks_into_the_message_box(Stage&, Actor& actor, Dice&) {
  return click_into_message_box(actor) ? "clicks into the message box" : "";
}

std::string writes_to_somebody(Stage& stage, Actor& actor, Dice& dice) {
  const Snowflake other = stage.server.person(dice.one_of(std::vector{"cleo", "dan", "eve", "finn"})).id;
  if (other == actor.id) return "";
  actor.app().later([=](app::App& app) { app::message_user(app, other); });
  actor.client->frame();
  actor.has_moved();
  actor.may_be_moved = true;
  return fmt::format("writes to {}", other.value);
}

std::string follows_a_link_to_a_thread(Stage& stage, Actor& actor, Dice& dice) {
  std::vector<Snowflake> all;
  for (const auto& [id, channel] : stage.world().channels)
    if (channel.record.has("thread_metadata") && stage.sees(actor.id, id)) all.push_back(id);
  if (all.empty()) return "";
  const Snowflake thread = dice.one_of(all);
  actor.app().later([=](app::App& app) { app::go_to_channel(app, thread); });
  actor.client->frame();
  actor.has_moved();
  actor.may_be_moved = true;
  return fmt::format("follows a link to thread {}", thread.value);
}

std::string reloads(Stage&, Actor& actor, Dice&) {
  actor.app().later(app::reload_account);
  actor.client->frame();
  actor.may_be_moved = true;
  return "presses Ctrl+R";
}

constexpr Doing DOINGS[] = {
    {40, types_words},
    {20, presses_enter},
    {6, presses_up},
    {4, presses_escape},
    {10, clicks_into_the_message_box},
    {8, writes_to_somebody},
    {6, follows_a_link_to_a_thread},
    {3, reloads},
    {6, begins_threads},
};

}

std::span<const Doing> doings_with_keys() {
  return DOINGS;
}

}
