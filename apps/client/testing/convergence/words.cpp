#include "testing/convergence/words.h"

#include <algorithm>
#include <set>

#include <fmt/format.h>

#include "app/messages/drafts.h"
#include "discord/testing/records.h"
#include "store/channels.h"
#include "ui/widgets/open_layers.h"

namespace testing::convergence {
namespace {

using discord::testing::id_of;
using Places = std::set<std::string>;

// An edit and its message count as one place. Messages in a channel that the user can't see any more don't count: if
// the answer was lost, the client can't know that the words have arrived, and still keeps them.
Places places_of(Stage& stage, const Actor& actor, const std::string& word) {
  Places places;
  const auto add = [&](Snowflake channel, const char* what, Snowflake message = {}) {
    places.insert(fmt::format("{}: {} {}", known_by_now(stage, actor, channel).value, what, message.value));
  };
  for (const auto& [id, channel] : stage.world().channels)
    for (const json::Value& message : channel.messages)
      if (message["content"].text().contains(word) && stage.sees(actor.id, id))
        add(id, "message", id_of(message["id"]));
  app::for_each_draft(actor.app(), [&](Snowflake channel, const app::Draft& draft) {
    if (draft.text.contains(word)) add(channel, "message box");
    for (const auto& [message, edit] : draft.edits)
      if (edit.text.contains(word)) add(channel, "message", message);
    for (const drafts::HeldMessage& held : draft.outbox.held)
      if (held.written.text.contains(word)) add(channel, "held");
    for (const app::SentMessage& sent : draft.outbox.sent)
      if (sent.message.content.contains(word)) add(channel, "sent", *discord::model::id_from(sent.message.nonce));
  });
  return places;
}

}

Snowflake known_by_now(Stage& stage, const Actor& actor, Snowflake channel) {
  if (!stage.world().people.contains(channel)) return channel;
  for (const auto& [id, known] : stage.world().channels)
    if (type_of(known) == discord::model::ChannelType::Dm && std::ranges::count(known.people, channel) &&
        std::ranges::count(known.people, actor.id))
      return id;
  return channel;
}

bool has_arrived(const Stage& stage, const std::string& text) {
  return std::ranges::any_of(stage.passed_on, [&](const std::string& told) { return told.contains(text); });
}

bool click_into_message_box(Actor& actor) {
  const auto open = actor.open_channel();
  const auto* box = open ? actor.client->screen.find(app::message_box(actor.app(), *open)) : nullptr;
  if (!box || ui::open_layers::any(actor.app().ctx())) return false;  // a click would only close the layer
  actor.client->screen.move(box->rect.center());
  actor.client->frame();
  actor.client->screen.press();
  actor.client->frame();
  actor.client->screen.release();
  actor.client->frame();
  actor.client->screen.key(toolkit::Key::End, {.ctrl = true, .command = true});  // the click may be inside a word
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

std::string paste_word(Stage& stage, Actor& actor) {
  using toolkit::event::Paste;
  const std::string name = stage.new_text("pasted"), word = name + ".";
  const uint64_t number = std::stoull(name.substr(name.find(' ')));
  const auto open = actor.open_channel();
  actor.client->screen.key(toolkit::Key::End, {.ctrl = true, .command = true});
  actor.client->frame();
  actor.client->screen.event(Paste{.text = {}, .files = {}, .awaited = number});
  actor.client->frame();
  for (const auto& [id, field] : toolkit::waiting_fields(actor.app().ctx())) {
    if (!field.gaps.holds(number)) continue;
    const auto place = app::draft_of_field(actor.app(), id);
    if (!place || !place->waits_by_itself()) {
      toolkit::waiting_fields(actor.app().ctx()).erase(id);  // this paste will never arrive
      return "pastes into another field";
    }
    actor.pasted.push_back(
        {number, actor.id, open.value_or(Snowflake{}), word, place->part == app::DraftOfField::Edit});
    return "pastes \"" + word + "\", which is slow";
  }
  return "pastes while nothing has the keyboard";
}

toolkit::FileInput small_file(const std::string& name) {
  return {.path = {}, .name = name, .bytes = std::make_shared<const std::string>("salt")};
}

void hand_over(Stage& stage, Actor& actor, size_t paste, bool comes) {
  using toolkit::event::Arrival, toolkit::event::Paste;
  const LatePaste pasted = actor.pasted[paste];
  actor.pasted.erase(actor.pasted.begin() + ptrdiff_t(paste));
  const Paste content = pasted.is_file ? Paste{.files = {small_file(pasted.word)}} : Paste{pasted.word + " "};
  actor.client->screen.event(Arrival{pasted.number, comes ? std::optional(content) : std::nullopt});
  actor.client->frame();
  actor.client->frame();
  if (!comes || pasted.is_file) return;
  if (!places_of(stage, actor, pasted.word).empty() || has_arrived(stage, pasted.word))
    (pasted.account == actor.id ? actor.words : actor.with_other_account.words)
        .push_back({pasted.channel, pasted.word});
  else if (!pasted.is_edit)
    stage.found("a paste is lost", fmt::format("{}: \"{}\" for {}", actor.name, pasted.word, pasted.channel.value));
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

void every_thread_has_its_first_message(Stage& stage, const Actor& actor) {
  for (const auto& [channel, text] : actor.first_messages) {
    const std::string what = fmt::format("{}: \"{}\", for a thread in {}", actor.name, text, channel.value);
    Places places = places_of(stage, actor, text);
    app::for_each_draft(actor.app(), [&](Snowflake, const app::Draft& draft) {
      if (draft.thread.message.contains(text)) places.emplace("form");
      for (const drafts::NewThread& sent : draft.put_away)
        if (sent.message.contains(text)) places.emplace("begun thread");
    });
    if (places.empty() && !has_arrived(stage, text)) stage.found("a first message is lost", what);
    if (places.size() > 1)
      stage.found("a first message stands twice",
                  fmt::format("{}: in {} and {}", what, *places.begin(), *places.rbegin()));
    for (const auto& [id, thread] : stage.world().channels)
      for (const json::Value& message : thread.messages)
        if (message["content"].text().contains(text) &&
            !message["content"].text().starts_with(thread.record["name"].text()))
          stage.found("a first message is in another thread", fmt::format("{} is in {}", what, name_of(thread)));
  }
}

void no_file_goes_elsewhere(Stage& stage, const Actor& actor) {
  for (const auto& [meant, name] : actor.files) {
    const auto look = [&](Snowflake channel, std::string_view found) {
      if (found != name || known_by_now(stage, actor, channel) == known_by_now(stage, actor, meant)) return;
      stage.found("a file is in the wrong channel",
                  fmt::format("{}: {} for {} is in {}", actor.name, name, meant.value, channel.value));
    };
    for (const auto& [id, channel] : stage.world().channels)
      for (const json::Value& message : channel.messages)
        for (const json::Value& file : message["attachments"].items()) look(id, file["filename"].text());
    app::for_each_draft(actor.app(), [&](Snowflake channel, const app::Draft& draft) {
      for (const drafts::AttachedFile& file : draft.files) look(channel, file.file.name);
    });
  }
}

}
