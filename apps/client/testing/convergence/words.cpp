#include "testing/convergence/words.h"

#include <algorithm>
#include <set>

#include <fmt/format.h>

#include "app/messages/drafts.h"
#include "discord/testing/records.h"
#include "store/channels.h"

namespace testing::convergence {
namespace {

using discord::testing::id_of;
using Places = std::set<std::string>;

// A conversation that didn't exist yet went by the other's id.
Snowflake known_by_now(Stage& stage, const Actor& actor, Snowflake channel) {
  if (!stage.world().people.contains(channel)) return channel;
  const store::Channel* made = store::direct_message_with(actor.store(), channel);
  return made ? made->id : channel;
}

// Of an edit and its message only one counts.
Places places_of(Stage& stage, const Actor& actor, const std::string& word) {
  Places places;
  const auto add = [&](Snowflake channel, const char* what, Snowflake message = {}) {
    places.insert(fmt::format("{}: {} {}", known_by_now(stage, actor, channel).value, what, message.value));
  };
  for (const auto& [id, channel] : stage.world().channels)
    for (const json::Value& message : channel.messages)
      if (message["content"].text().contains(word)) add(id, "message", id_of(message["id"]));
  app::for_each_draft(actor.app(), [&](Snowflake channel, const app::Draft& draft) {
    if (draft.text.contains(word)) add(channel, "message box");
    for (const auto& [message, edit] : draft.edits)
      if (edit.text.contains(word)) add(channel, "message", message);
    for (const app::SentMessage& sent : draft.sent)
      if (sent.message.content.contains(word)) add(channel, "sent", *discord::model::id_from(sent.message.nonce));
  });
  return places;
}

}

bool has_arrived(const Stage& stage, const std::string& text) {
  return std::ranges::any_of(stage.passed_on, [&](const std::string& told) { return told.contains(text); });
}

bool click_into_message_box(Actor& actor) {
  const auto open = actor.open_channel();
  const auto* box = open ? actor.client->screen.find(app::message_box(actor.app(), *open)) : nullptr;
  if (!box) return false;
  actor.client->screen.move(box->rect.center());
  actor.client->frame();
  actor.client->screen.press();
  actor.client->frame();
  actor.client->screen.release();
  actor.client->frame();
  return true;
}

void type_word(Stage& stage, Actor& actor, const std::string& word) {
  const auto open = actor.open_channel();
  actor.client->screen.key(toolkit::Key::End, {.ctrl = true, .command = true});  // not into another word
  actor.client->frame();
  actor.client->screen.type(word + " ");
  actor.client->frame();
  actor.client->frame();
  const Places places = places_of(stage, actor, word);
  if (places.empty()) return;
  const Snowflake meant = known_by_now(stage, actor, open.value_or(Snowflake{}));
  if (!places.begin()->starts_with(fmt::format("{}: ", meant.value)))
    stage.found("a word goes elsewhere",
                fmt::format("{}: \"{}\" for {} is in {}", actor.name, word, meant.value, *places.begin()));
  actor.words.push_back({open.value_or(Snowflake{}), word});
}

void forget_words_in(Actor& actor, std::string_view text) {
  std::erase_if(actor.words, [=](const Actor::Typed& word) { return text.contains(word.text); });
}

void every_word_stands_once(Stage& stage, const Actor& actor) {
  for (const auto& [channel, word] : actor.words) {
    const Places places = places_of(stage, actor, word);
    const std::string what = fmt::format("{}: \"{}\", typed in {}", actor.name, word, channel.value);
    if (places.empty() && !has_arrived(stage, word)) stage.found("a word is lost", what);
    if (places.size() > 1)
      stage.found("a word stands twice", fmt::format("{}: in {} and {}", what, *places.begin(), *places.rbegin()));
    const std::string meant = fmt::format("{}: ", known_by_now(stage, actor, channel).value);
    if (!places.empty() && !places.begin()->starts_with(meant))
      stage.found("a word is in the wrong channel", fmt::format("{} is in {}", what, *places.begin()));
  }
}

}
