// Moving through the messages with the keyboard.
#include <doctest/doctest.h>
#include <fmt/format.h>

#include "app/navigation.h"
#include "base/json/writer.h"
#include "discord/testing/edits.h"
#include "testing/clicks.h"
#include "testing/signed_in.h"
#include "toolkit/widget_details.h"

namespace {

using discord::model::Snowflake;
using toolkit::Key;
namespace furniture = discord::testing;

struct Chat {
  Chat() {
    for (int i = 1; i <= 40; ++i) post(fmt::format("step {}", i));
    toolkit::set_listener(ana.screen.ctx(), true);
    ana.settle();
  }

  Snowflake post(const std::string& text) {
    return furniture::id_of(post_message(server.world, server.channel(furniture::GENERAL), server.person("ben"),
                                         json::object({{"content", text}}))["id"]);
  }
  std::string focused() {
    const auto id = ana.screen.ctx().focused();
    const toolkit::WidgetNode* node = id ? ana.screen.find(*id) : nullptr;
    return node ? node->label : "";
  }
  // Moves from the message box to the messages.
  void go_to_messages() {
    for (int i = 0; i < 10 && !focused().contains("step"); ++i) ana.key(Key::Tab, {.shift = true});
  }

  ::testing::Server server;
  ::testing::SignedIn ana{server, "ana"};
};

}

TEST_CASE_FIXTURE(Chat, "neither Escape nor a click on the open channel leads away from an old message") {
  ana.screen.move({700, 400});
  ana.screen.wheel({0, 100'000});
  REQUIRE_FALSE(ana.shows("step 40"));
  ana.key(Key::Escape);
  ana.key(Key::Escape);
  ana.click("general");
  CHECK_FALSE(ana.shows("step 40"));
}

TEST_CASE_FIXTURE(Chat, "Tab comes to the newest message, and the keys lead through all that are loaded") {
  go_to_messages();
  CHECK(focused().contains("step 40"));
  ana.key(Key::ArrowUp);
  CHECK(focused().contains("step 39"));
  ana.key(Key::PageUp);
  ana.key(Key::PageUp);
  CHECK_FALSE(focused().contains("step 3"));
  ana.key(Key::PageDown);
  ana.key(Key::End);
  CHECK(focused().contains("step 40"));
  ana.key(Key::Home);
  CHECK_FALSE(focused().contains("step"));
  CHECK(focused() != "");
}

TEST_CASE_FIXTURE(Chat, "a message that was just sent keeps the focus when the server confirms it") {
  const auto press = [this](Key key, bool shift = false) {  // no answer from the network meanwhile
    ana.screen.key(key, {.shift = shift});
    for (int i = 0; i < 3; ++i) ana.frame();
  };
  ana.type("coming");
  press(Key::Enter);
  for (int i = 0; i < 10 && !focused().contains("coming"); ++i) press(Key::Tab, true);
  const auto sent = ana.screen.ctx().focused();
  CHECK(server.channel(furniture::GENERAL).messages.back()["content"].text() != "coming");
  ana.settle();
  CHECK(server.channel(furniture::GENERAL).messages.back()["content"].text() == "coming");
  CHECK(focused().contains("coming"));
  CHECK(ana.screen.ctx().focused() == sent);
}

TEST_CASE_FIXTURE(Chat, "a jump by key takes the focus along, one by the pointer doesn't") {
  const Snowflake target = post("here");
  for (int i = 41; i <= 60; ++i) post(fmt::format("step {}", i));
  for (const bool by_key : {true, false}) {
    go_to_messages();
    if (!by_key) ana.click("general");
    ana.app.later([&](app::App& app) { app::jump_to_message(app, furniture::GENERAL, target); });
    ana.settle();
    CHECK(focused().contains("here") == by_key);
  }
}

TEST_CASE_FIXTURE(Chat, "whoever has gone to the last message by key is told of those that come while they are away") {
  go_to_messages();
  ana.key(Key::Home);
  ana.key(Key::End);
  const auto is_bar_shown = [this] { return ana.shows("5 new messages since"); };
  const auto open = [this](Snowflake channel) {
    ana.app.later([=](app::App& app) { app::open_channel(app, channel); });
    ana.settle();
  };
  open(furniture::RECIPES);
  for (int i = 41; i <= 45; ++i) post(fmt::format("step {}", i));
  open(furniture::GENERAL);
  CHECK(is_bar_shown());
  CHECK(ana.shows("step 45"));
}

TEST_CASE_FIXTURE(Chat, "what is new in a conversation that was never read isn't older than the conversation") {
  const json::Value people = json::object({{"recipients", json::list({server.person("ana").id})}});
  const Snowflake id = furniture::id_of(server.ask("ben", "POST", "/users/@me/channels", people).body["id"]);
  for (int i = 0; i < 200; ++i)
    post_message(server.world, server.channel(id), server.person("ben"), json::object({{"content", "step"}}));
  ana.settle();
  ana.app.later([=](app::App& app) { app::open_channel(app, id); });
  ana.settle();
  CHECK(ana.shows("+ new messages since"));
  CHECK_FALSE(ana.shows("2015"));
}
