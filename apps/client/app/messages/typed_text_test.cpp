#include <doctest/doctest.h>

#include "app/account/account_switch.h"
#include "app/account/session.h"
#include "app/awaited_channels.h"
#include "app/events/session_events.h"
#include "app/messages/drafts.h"
#include "app/messages/message_actions.h"
#include "app/messages/outbox.h"
#include "app/messages/send_message.h"
#include "app/navigation.h"
#include "discord/testing/edits.h"
#include "store/channels.h"
#include "store/messages.h"
#include "testing/client.h"
#include "testing/signed_in.h"

// What is typed arrives where it was meant, once.
namespace {

using discord::model::Snowflake;
using discord::testing::Channel, discord::testing::Fate, discord::testing::Fault, discord::testing::Seen;
using discord::testing::GENERAL, discord::testing::KITCHEN, discord::testing::RECIPES;
using json::list, json::object;
using toolkit::Key;
using Texts = std::vector<std::string>;

struct Scene {
  testing::Server server;
  testing::SignedIn dan{server, "dan"};

  Scene() { app::open_channel(dan.app, GENERAL); }

  // Sent there by dan, in their order.
  Texts sent(Snowflake channel) {
    Texts texts;
    for (const json::Value& message : server.channel(channel).messages)
      if (message["author"]["username"].text() == "dan") texts.emplace_back(message["content"].text());
    return texts;
  }
  Texts sent_since(Snowflake channel, size_t before) {
    const Texts all = sent(channel);
    return {all.begin() + ptrdiff_t(before), all.end()};
  }

  // Keys that arrive while the network stands still.
  void type_on(std::string_view text) {
    dan.screen.type(text);
    dan.frame();
  }
  void enter() {
    dan.screen.key(Key::Enter);
    dan.frame();
  }

  std::string& draft(Snowflake channel) { return app::draft(dan.app, channel).text; }
  std::optional<Snowflake> open() { return app::place(dan.app).channel; }
};

}

TEST_CASE("typed text: what is sent before the account is there stays in the message box") {
  testing::Client nobody;
  nobody.app.store() = store::Store();
  CHECK_FALSE(app::send_message(nobody.app, GENERAL, "early"));
  app::message_user_in_passing(nobody.app, {7}, "to you");
  CHECK(app::draft(nobody.app, app::conversation_with(nobody.app, {7})).text == "to you");
}

TEST_CASE_FIXTURE(Scene, "typed text: the first words to somebody reach them, however slow the service is") {
  const size_t before = sent(GENERAL).size();
  dan.type("half a thought");
  server.fault("/users/@me/channels", {.kind = Fault::Stall});
  const Snowflake eve = server.person("eve").id;
  dan.app.later([=](app::App& app) { app::message_user(app, eve); });
  dan.frame();
  type_on("hi");
  enter();
  type_on("there");
  dan.settle();
  CHECK(dan.shows("hi"));
  SUBCASE("the answer comes") {
    server.release();
    dan.type(", eve");
    dan.key(Key::Enter);
    const auto conversation = open();
    REQUIRE(conversation);
    CHECK(sent(*conversation) == Texts{"hi", "there, eve"});
    CHECK_FALSE(app::is_sending(dan.app));
  }
  SUBCASE("the answer comes while something is open there") {
    dan.click("Select emoji");
    type_on("smi");
    server.release();
    dan.type("le");
    CHECK(sent(*open()) == Texts{"hi"});
    CHECK(draft(*open()) == "there");
  }
  SUBCASE("the user has gone elsewhere meanwhile") {
    app::open_view(dan.app, KITCHEN, RECIPES);
    server.release();
    dan.type("soup");
    CHECK(open() == RECIPES);
    CHECK(draft(RECIPES) == "soup");
    app::message_user(dan.app, eve);
    dan.settle();
    CHECK(sent(*open()) == Texts{"hi"});
    CHECK(draft(*open()) == "there");
  }
  CHECK(sent_since(GENERAL, before).empty());
  CHECK(draft(GENERAL) == "half a thought");
}

TEST_CASE_FIXTURE(Scene, "typed text: when somebody can't be written to, the words wait for the next try") {
  const Snowflake eve = server.person("eve").id;
  server.fault("/users/@me/channels", {.status = 403, .code = 50007});
  app::message_user(dan.app, eve);
  dan.frame();
  type_on("hi");
  enter();
  dan.settle();
  CHECK(open() == GENERAL);
  dan.type("lost?");
  CHECK(draft(GENERAL).empty());
  app::message_user(dan.app, eve);
  dan.key(Key::Enter);
  CHECK(sent(*open()) == Texts{"hi"});
}

TEST_CASE_FIXTURE(Scene, "typed text: without a connection, the first words to somebody wait for it") {
  dan.app.state<app::Session>().connection = app::Connection::Disconnected;
  server.fault("/users/@me/channels", {.kind = Fault::Cut});
  app::message_user(dan.app, server.person("eve").id);
  dan.frame();
  type_on("hi");
  dan.key(Key::Enter);
  dan.type("there");
  app::connection_changed(dan.app, discord::gateway::Connected{});
  dan.settle();
  CHECK(sent(*open()) == Texts{"hi"});
  CHECK(draft(*open()) == "there");
}

TEST_CASE_FIXTURE(Scene,
                  "typed text: an open channel that goes takes no word to another, and has its draft when it is back") {
  app::open_channel(dan.app, RECIPES);
  dan.type("two eggs");
  Channel& recipes = server.channel(RECIPES);
  const json::Value record = recipes.record;
  SUBCASE("deleted") {
    remove_channel(server.world, recipes);
  }
  SUBCASE("hidden") {
    const json::Value hidden = object({{"id", KITCHEN}, {"type", 0}, {"allow", "0"}, {"deny", "1024"}});
    change_channel(server.world, recipes, object({{"permission_overwrites", list({hidden})}}));
  }
  dan.settle();
  const auto other = open();
  REQUIRE(other);
  CHECK(other != RECIPES);
  dan.type(" and milk");
  dan.key(Key::Enter);
  CHECK(draft(*other).empty());
  CHECK(draft(RECIPES) == "two eggs");

  dan.key(Key::Tab);
  dan.type("hello");
  CHECK(draft(*other) == "hello");
}

TEST_CASE_FIXTURE(Scene, "typed text: letters right after a switch are the new channel's") {
  dan.type("one");
  app::open_channel(dan.app, RECIPES);
  type_on("t");
  type_on("wo");
  CHECK(draft(GENERAL) == "one");
  CHECK(draft(RECIPES) == "two");
}

TEST_CASE_FIXTURE(Scene, "typed text: a refused edit waits in its message, and leaves the keyboard alone") {
  for (const char* text : {"first", "second"}) {
    dan.type(text);
    dan.key(Key::Enter);
  }
  const auto& messages = server.channel(GENERAL).messages;
  const Snowflake first = *discord::model::id_from(messages.end()[-2]["id"]);
  const Snowflake second = *discord::model::id_from(messages.back()["id"]);
  dan.key(Key::ArrowUp);
  dan.type("!");
  server.fault("/channels/", {.status = 403, .code = 50013, .method = "PATCH"});
  enter();
  SUBCASE("in another channel") {
    app::open_channel(dan.app, RECIPES);
    type_on("soup");
    dan.type("!");
    CHECK(draft(RECIPES) == "soup!");
    app::open_channel(dan.app, GENERAL);
    dan.settle();
  }
  SUBCASE("while another message is edited") {
    app::start_edit(dan.app, GENERAL, first);
    dan.frame();
    type_on("ly");
    dan.type("...");
    dan.key(Key::Enter);
    CHECK(messages.end()[-2]["content"].text() == "firstly...");
  }
  SUBCASE("while the next message is written") {
    type_on("thi");
    dan.type("rd");
    CHECK(draft(GENERAL) == "third");
  }
  const app::Edit* edit = app::open_edit(dan.app, GENERAL, second);
  REQUIRE(edit);
  CHECK(edit->text == "second!");
}

TEST_CASE_FIXTURE(Scene, "typed text: a slip is corrected in the message that is still on its way") {
  dan.type("first");
  dan.key(Key::Enter);
  server.fault("/channels/111/messages", {.kind = Fault::Stall, .method = "POST"});
  server.gateway.hold(true);
  const auto arrive = [&] {
    server.gateway.hold(false);
    server.release();
  };
  dan.type("sop");
  enter();
  dan.key(Key::ArrowUp);
  dan.key(Key::Backspace);
  SUBCASE("saved before it has arrived") {
    dan.type("up");
    enter();
    arrive();
    dan.settle();
  }
  SUBCASE("still written when it arrives") {
    dan.type("u");
    arrive();
    dan.type("p");
    dan.key(Key::Enter);
  }
  const Texts all = sent(GENERAL);
  CHECK(Texts(all.end() - 2, all.end()) == Texts{"first", "soup"});
  CHECK(app::draft(dan.app, GENERAL).edits.empty());
}

TEST_CASE_FIXTURE(Scene, "typed text: a message can be edited again before its last edit has come back") {
  const auto edit = [&](std::string_view more) {
    dan.key(Key::ArrowUp);
    dan.type(more);
    dan.key(Key::Enter);
  };
  dan.type("soup");
  dan.key(Key::Enter);
  SUBCASE("the gateway is slower than the answer") {
    server.gateway.hold(true);
    for (const char* more : {"s", "!"}) {
      edit(more);
      server.release();
      dan.settle();
    }
    server.gateway.hold(false);
    CHECK(sent(GENERAL).back() == "soups!");
  }
  SUBCASE("the old text is typed back") {
    server.fault("/channels/", {.kind = Fault::Stall, .method = "PATCH"});
    edit("s");
    dan.key(Key::ArrowUp);
    dan.key(Key::Backspace);
    dan.key(Key::Enter);
    server.release();
    dan.settle();
    CHECK(sent(GENERAL).back() == "soup");
  }
  CHECK(app::draft(dan.app, GENERAL).edits.empty());
}

TEST_CASE_FIXTURE(Scene,
                  "typed text: what was written into a message that somebody deletes goes on in the message box") {
  dan.type("soup");
  dan.key(Key::Enter);
  dan.key(Key::ArrowUp);
  dan.type(" with milk");
  const json::Value message = server.channel(GENERAL).messages.back();
  server.ask("ana", "DELETE", "/channels/" + to_string(GENERAL) + "/messages/" + std::string(message["id"].text()));
  dan.settle();
  dan.type(" and eggs");
  CHECK(draft(GENERAL) == "soup with milk and eggs");
}

TEST_CASE_FIXTURE(Scene, "typed text: an edit returns to the message box if its message is deleted before it arrives") {
  dan.type("soup");
  dan.key(Key::Enter);
  dan.key(Key::ArrowUp);
  dan.type(" with milk");
  server.weather = [](const Seen& seen) { return seen.method == "PATCH" ? Fate::LateRequest : Fate::Fine; };
  dan.key(Key::Enter);
  const json::Value message = server.channel(GENERAL).messages.back();
  server.ask("ana", "DELETE", "/channels/" + to_string(GENERAL) + "/messages/" + std::string(message["id"].text()));
  dan.settle();
  server.release();
  dan.settle();
  CHECK(draft(GENERAL) == "soup with milk");
}

TEST_CASE_FIXTURE(Scene, "typed text: Enter that was to save an edit sends nothing when somebody deletes its message") {
  dan.type("soup");
  dan.key(Key::Enter);
  const Snowflake message = *discord::model::id_from(server.channel(GENERAL).messages.back()["id"]);
  dan.type("a secret");
  app::start_edit(dan.app, GENERAL, message);
  dan.key(Key::End);
  std::string left = "a secret milk";
  SUBCASE("which its user has only opened") {}
  SUBCASE("in which its user has written") {
    dan.type(" with");
    left = "soup with milk\na secret";
  }
  server.ask("ana", "DELETE", "/channels/" + to_string(GENERAL) + "/messages/" + to_string(message));
  dan.settle();
  const size_t before = sent(GENERAL).size();
  for (const char* letter : {" ", "m", "i", "l", "k"}) {
    dan.screen.advance(0.2);
    type_on(letter);
  }
  dan.key(Key::Enter);
  CHECK(draft(GENERAL) == left);
  CHECK(sent(GENERAL).size() == before);
  dan.key(Key::Enter);  // the same key again comes after a pause
  CHECK(sent_since(GENERAL, before) == Texts{left});
}

TEST_CASE_FIXTURE(Scene, "typed text: drafts, edits and refused messages outlive a reload and other accounts") {
  const size_t before = sent(GENERAL).size();
  dan.type("soup");
  dan.key(Key::Enter);
  server.fault("/channels/111/messages", {.status = 403, .code = 50013, .method = "POST"});
  dan.type("refused");
  dan.key(Key::Enter);
  dan.type("a draft");
  dan.key(Key::Enter, {.shift = true});
  app::start_edit(dan.app, GENERAL, *discord::model::id_from(server.channel(GENERAL).messages.back()["id"]));
  dan.type("s");
  app::reload_account(dan.app);
  dan.settle();
  CHECK(open() == GENERAL);
  CHECK(draft(GENERAL) == "a draft\n");
  CHECK(dan.shows("refused"));
  CHECK(dan.shows("Failed to send. Right-click to delete."));
  CHECK(dan.shows("soups"));
  CHECK(sent_since(GENERAL, before) == Texts{"soup"});
  dan.type("!");  // the editor has the keyboard as before
  CHECK(app::draft(dan.app, GENERAL).edits.begin()->second.text == "soups!");
  CHECK(draft(GENERAL) == "a draft\n");
}

TEST_CASE_FIXTURE(Scene, "typed text: a message that waits for a paste is back in its box after a change of account") {
  dan.type("Read this: ");
  dan.screen.event(toolkit::event::Paste{.awaited = 1});
  dan.key(Key::Enter);
  REQUIRE(draft(GENERAL).empty());
  for (const char* name : {"ben", "dan"}) {
    app::login_with_token(dan.app, server.person(name).token, server.world.address);
    server.settle();
  }
  CHECK(draft(GENERAL) == "Read this: ");
}

TEST_CASE_FIXTURE(Scene, "typed text: an edit that was only begun goes on after a reload") {
  const size_t before = sent(GENERAL).size();
  dan.type("soup");
  dan.key(Key::Enter);
  dan.key(Key::ArrowUp);
  app::reload_account(dan.app);
  dan.settle();
  dan.type("s");
  dan.key(Key::Enter);
  CHECK(sent_since(GENERAL, before) == Texts{"soups"});
}

TEST_CASE_FIXTURE(Scene, "typed text: a new session leaves open an archived thread and a server without a channel") {
  app::open_channel(dan.app, RECIPES);
  const auto thread = server.ask("dan", "POST", "/channels/" + to_string(RECIPES) + "/threads",
                                 object({{"name", "soups"}, {"type", 11}}));
  const Snowflake id = *discord::model::id_from(thread.body["id"]);
  dan.settle();
  app::open_channel(dan.app, id);
  dan.type("leek");
  json::Value metadata = server.channel(id).record["thread_metadata"];
  metadata.set("archived", true);
  change_channel(server.world, server.channel(id), object({{"thread_metadata", metadata}}));
  server.gateway.forget();
  server.gateway.drop({});
  REQUIRE(server.until([&] { return dan.app.state<app::Session>().connection == app::Connection::Connected; }));
  dan.type(" soup");
  CHECK(open() == id);
  CHECK(draft(id) == "leek soup");
}

TEST_CASE_FIXTURE(Scene, "typed text: a reply to what was deleted meanwhile goes out as a plain message") {
  auto& messages = server.channel(GENERAL).messages;
  app::start_reply(dan.app, GENERAL, *discord::model::id_from(messages.back()["id"]));
  dan.type("yes");
  messages.pop_back();  // the dispatch about it is late
  dan.key(Key::Enter);
  CHECK(messages.back()["content"].text() == "yes");
  CHECK_FALSE(messages.back().has("message_reference"));
  CHECK_FALSE(dan.shows("Failed to send. Right-click to delete."));
}
