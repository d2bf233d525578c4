/*
 * Checks completion from the parsing of a word to what lands in the message box. Two table tests
 * call `find_query` and `find_inline_tokens` directly; the others drive a whole client through
 * `Fixture` with typed keys, clicks and frames, then compare the raw text. That raw text holds
 * tokens such as "<#12>", while the screen shows names, so an expected string may look unlike what
 * the user sees. Where a test writes to `text()` itself, it runs frames before it sends keys.
 */
#include <doctest/doctest.h>
#include <fmt/format.h>

#include "backend/commands/messages.h"
#include "base/json/reader.h"
#include "shellglue/accessible_tree.h"
#include "store/channels.h"
#include "store/members.h"
#include "store/messages.h"
#include "store/names.h"
#include "store/relationships.h"
#include "toolkit/widget_details.h"
#include "ui/composer/completion/suggestions.h"
#include "ui/composer/composer_test.h"
#include "ui/composer/uploads.h"
#include "ui/rich_text/inline_tokens.h"

namespace ui::composer {

// The cursor counts characters, not bytes: in "é #gen x" position 6 is right behind "gen". The
// table also covers a trigger inside a word, a colon with too few letters, a cursor beyond the end
// and a word of 33 characters, none of which may give a list. A lone "@" gives an empty query,
// which is different from none.
TEST_CASE("the word at the cursor asks for a list when it begins with @, # or :") {
  constexpr struct {
    const char* text;
    size_t cursor;
    const char* found;  // null: no list
  } CASES[] = {
      {"hi @al", 6, "al"},
      {"@", 1, ""},
      {"a@b", 3, nullptr},
      {"@al ", 4, nullptr},
      {":s", 2, nullptr},
      {":smi", 4, "smi"},
      {":a-b", 4, nullptr},
      {":+1", 3, "+1"},
      {"é #gen x", 6, "gen"},
      {"@al", 9, nullptr},
      {"@aaaaaaaaaabbbbbbbbbbccccccccccddd", 34, nullptr},
  };
  for (const auto& [text, cursor, found] : CASES) {
    CAPTURE(text);
    const auto query = find_query(text, cursor);
    CHECK(query.has_value() == (found != nullptr));
    // The guard keeps a wrong result from being dereferenced; the check above has already reported
    // it.
    if (query && found) CHECK(query->text == found);
  }
}

TEST_CASE_FIXTURE(Fixture, "the list completes by keyboard and by mouse, and Enter sends only when it is closed") {
  type("see #gen");
  CHECK(shows("Text channels matching #gen"));
  // With the list open, Enter picks the channel and must not send, which the last check of this
  // block confirms.
  key(Key::Enter);
  CHECK(text() == "see <#12> ");  // the channel that was picked, even if others have the same name
  CHECK_FALSE(client.has_sent<commands::SendMessage>());

  type("#");
  click("gifs");
  CHECK(text() == "see <#12> <#17> ");

  // Escape closes the list for this word, so typing on doesn't reopen it and the next Enter
  // reaches the message box and sends.
  type("#gen");
  key(Key::Escape);
  CHECK_FALSE(shows("Text channels matching #gen"));
  type("e");  // still the same word
  CHECK_FALSE(shows("Text channels matching #gene"));
  key(Key::Enter);
  CHECK(client.has_sent<commands::SendMessage>());
}

TEST_CASE_FIXTURE(Fixture, "in a low window the wheel moves the list, not the files that it covers") {
  client.screen.resize({640, 340});
  // The attached file lies where the low window forces the list to be drawn, so the wheel has two
  // possible targets.
  attach(client.app, channel, {{"notes.txt", std::make_shared<const std::string>("some words")}});
  type(":sm");
  // Finds where ":smiley:" is painted now; comparing its height before and after shows whether the
  // list scrolled.
  const auto first = [&] {
    for (const auto& painted : client.screen.texts())
      if (painted.text == ":smiley:") return painted.rect.center();
    return Vec2{};
  };
  const Vec2 before = first();
  // The pointer must be over the list, away from its first row, when the wheel turns.
  client.screen.move(before + Vec2{0, 100});
  client.screen.wheel({0, -40});
  frames(20);
  CHECK(first().y < before.y);
}

TEST_CASE_FIXTURE(Fixture, "the last colon turns a name into the emoji, with the cursor behind it") {
  type("a :octopus");
  type(":");
  // The letter shows where the cursor ended up: it has to land behind the emoji, although the text
  // became shorter.
  type("b");
  CHECK(text() == "a 🐙b");
}

TEST_CASE_FIXTURE(Fixture, "a server's emoji is one letter to the cursor and to Backspace") {
  text() = "a<:wave:123>b";
  frames();
  // The first step passes "b" and the second the whole emoji, so "x" lands before "<" and not
  // inside the token.
  key(Key::ArrowLeft);
  key(Key::ArrowLeft);
  type("x");
  CHECK(text() == "ax<:wave:123>b");
  // One step to the right crosses the emoji again, and one Backspace removes all of it.
  key(Key::ArrowRight);
  key(Key::Backspace);
  CHECK(text() == "axb");
}

TEST_CASE_FIXTURE(Fixture, "the message box shows whom the text mentions by name, and a screen reader hears it") {
  // The listener is switched on before the text is shown, so that the moves below can be
  // announced.
  toolkit::set_listener(client.screen.ctx(), true);
  const Message& newest = store::history(client.app.store(), channel)->messages.back();
  text() = "hi <@" + to_string(newest.author.id) + "> there";
  frames();
  const auto guild = store::guild_of(client.app.store(), channel);
  const std::string name(store::name_in(client.app.store(), guild, channel, newest.author));
  CHECK(client.screen.painted("@" + name));
  // From the end, the first jump passes "there" and the second the mention, which leaves the caret
  // at 3, right behind "hi ". Stepping right and back then crosses the mention once more.
  for (int i = 0; i < 2; ++i) key(Key::ArrowLeft, {.ctrl = true});
  key(Key::ArrowRight);
  key(Key::ArrowLeft);
  // Draws a frame by hand because the accessible tree is built from that frame's output.
  const auto& output = client.screen.frame([&](Context& ctx) { draw(ctx); });
  const auto heard = shellglue::accessible_tree(client.screen.ctx(), output.platform, {});
  const auto field = std::ranges::find(heard.nodes, screen_reader::Role::Field, &screen_reader::Node::role);
  REQUIRE(field != heard.nodes.end());
  // The screen reader gets the name in place of the id, and the caret is counted in that displayed
  // text.
  CHECK(field->text->content == "hi @" + name + " there");
  CHECK(field->text->caret == 3);
  CHECK(std::ranges::count(heard.nodes, name, &screen_reader::Node::name) == 1);  // spoken when the cursor reached it
  // The cursor is before the mention, so it has to cross it first. Backspace then removes the
  // token whole and leaves the spaces on both sides.
  key(Key::ArrowRight);
  key(Key::Backspace);
  CHECK(text() == "hi  there");
  // Erasing by words treats the mention as one word from either side. From the end, "there" and
  // then the mention go; from the start, "hi " and then the mention.
  for (const Key erasing : {Key::Backspace, Key::Delete}) {
    text() = "hi <@" + to_string(newest.author.id) + "> there";
    frames();
    key(erasing == Key::Delete ? Key::Home : Key::End);
    for (int i = 0; i < 2; ++i) key(erasing, {.ctrl = true});
    CHECK(text() == (erasing == Key::Delete ? " there" : "hi "));
  }

  text() = "hi <@" + to_string(newest.author.id) + "> there";
  frames();
  for (int i = 0; i < 2; ++i) click("@" + name);
  key(Key::Backspace);
  CHECK(text() == "hi  there");  // a double click selects all of it
}

// The number is the length in characters of the first token found, and 0 means that there is none.
// The family emoji counts 5 because it is three people and two joiners, and an accented letter
// before a token doesn't change its length.
TEST_CASE("only well-formed names are a server's emoji or mention somebody, and a standard emoji is one whole") {
  constexpr std::pair<const char*, size_t> CASES[] = {{"<:wave:123>", 11},
                                                      {"é<a:party:9>", 11},
                                                      {"<:wave:>", 0},
                                                      {"<::123>", 0},
                                                      {"<:a b:1>", 0},
                                                      {"<:a:1", 0},
                                                      {"a < b <@7>", 4},
                                                      {"<@!7>", 5},
                                                      {"<@&7>", 5},
                                                      {"<#7>", 4},
                                                      {"<@>", 0},
                                                      {"<@x>", 0},
                                                      {"é1 👨‍👩‍👧", 5},
                                                      {"©", 0}};
  for (const auto& [text, count] : CASES) {
    CAPTURE(text);
    // The store is empty, so these tokens are recognised by their form and not by whether the user
    // or channel is known.
    const auto found = rich_text::find_inline_tokens(store::Store(), {}, text);
    CHECK((found.empty() ? 0 : found.front().count) == count);
  }
}

TEST_CASE_FIXTURE(Fixture, "Tab after a word that nobody completes stays in the message box, else it walks on") {
  type("@nobody at all");
  // Seven Backspaces take " at all" away and leave "@nobody", a word with a query but no
  // suggestions.
  for (int i = 0; i < 7; ++i) key(Key::Backspace);
  key(Key::Tab);
  CHECK(client.screen.ctx().has_focus(app::message_box(client.app, channel)));
  // The space ends the word, so there is no query left and Tab moves the focus as usual.
  type(" ");
  key(Key::Tab);
  CHECK_FALSE(client.screen.ctx().has_focus(app::message_box(client.app, channel)));
}

TEST_CASE_FIXTURE(Fixture, "who writes meanwhile doesn't change whom Enter mentions") {
  // Asks for the suggestions directly, bypassing the list on screen, to learn what a fresh "@"
  // would offer first.
  const auto first = [&] { return find_suggestions(client.app.store(), channel, {.cursor = 1}, 0).front().insertion; };
  type("@");
  const std::string selected = first();
  const auto& messages = store::history(client.app.store(), channel)->messages;
  Message message = messages.back();
  // Picks an author other than the one selected, so that the new message can push somebody else to
  // the top.
  for (const Message& each : messages)
    if (selected != "<@" + to_string(each.author.id) + ">") message.author = each.author;
  // The id is one above the newest, which makes this the latest message.
  message.id.value += 1;
  store::apply_message_create(client.app.store(), message);
  // If the order hadn't changed, the check below would pass without proving anything.
  REQUIRE(first() != selected);
  frames();
  key(Key::Enter);
  CHECK(text() == selected + " ");
}

TEST_CASE_FIXTURE(Fixture, "a friend comes before strangers of similar names, also if the friend has been quiet") {
  auto& store = client.app.store();
  constexpr Snowflake FRIEND{9'020};
  // Forty members share the prefix "rosa", and the friend is the 21st of them, so neither the
  // first nor the last place can explain the result.
  for (uint64_t id = 9'000; id < 9'040; ++id) {
    // Doubled braces are fmt's way to write a single one in the JSON.
    const std::string member = fmt::format(R"({{"user": {{"id": "{}", "username": "rosa{}"}}}})", id, id);
    json::Reader reader(member);
    store::apply_member_update(store, *store::guild_of(store, channel), reader, store::AsOf::now());
  }
  store::set_relationship_type(store, FRIEND, store::RelationshipType::Friend, store::AsOf::now());
  type("@ros");
  // Tab accepts the selected row, which is the first one as no arrow was pressed.
  key(Key::Tab);
  CHECK(text() == "<@" + to_string(FRIEND) + "> ");
}

}
