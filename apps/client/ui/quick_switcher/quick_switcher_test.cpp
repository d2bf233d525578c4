#include <doctest/doctest.h>

#include "app/messages/drafts.h"
#include "app/navigation.h"
#include "discord/testing/edits.h"
#include "store/channels.h"
#include "testing/signed_in.h"
#include "ui/quick_switcher/quick_switcher.h"

namespace {

using namespace discord::testing;
using json::list, json::object;

TEST_CASE("quick switcher: who writes meanwhile doesn't take the place of the first row") {
  testing::Server server;
  const auto conversation = [&](const char* with) {
    const json::Value people = object({{"recipients", list({server.person(with).id})}});
    return id_of(server.ask("ana", "POST", "/users/@me/channels", people).body["id"]);
  };
  const auto write = [&](const char* who, Snowflake channel) {
    server.ask(who, "POST", "/channels/" + to_string(channel) + "/messages", object({{"content", "Hello"}}));
  };
  const Snowflake ben = conversation("ben"), dan = conversation("dan");
  write("dan", dan);
  write("ben", ben);
  testing::SignedIn ana{server, "ana"};

  ana.key(toolkit::Key::K, {.ctrl = true, .command = true});
  ana.type("direct");
  write("dan", dan);
  server.settle();
  ana.key(toolkit::Key::Enter);
  CHECK(app::place(ana.app).channel == ben);
}

TEST_CASE("quick switcher: what has the typed word in its name comes before what is only of such a kind") {
  testing::Server server;
  server.ask("ana", "POST", "/users/@me/channels", object({{"recipients", list({server.person("ben").id})}}));
  testing::SignedIn ana{server, "ana"};
  ana.key(toolkit::Key::K, {.ctrl = true, .command = true});
  ana.type("rec");
  ana.key(toolkit::Key::Enter);
  CHECK(app::place(ana.app).channel == RECIPES);
}

TEST_CASE("quick switcher: a name means that person, not the group of such a member in which somebody wrote last") {
  testing::Server server;
  const Snowflake dan = server.person("dan").id;
  const auto converse = [&](json::Value people) {
    return id_of(server.ask("ana", "POST", "/users/@me/channels", object({{"recipients", people}})).body["id"]);
  };
  const Snowflake alone = converse(list({dan})), group = converse(list({dan, server.person("ben").id}));
  server.ask("dan", "POST", "/channels/" + to_string(group) + "/messages", object({{"content", "Hello"}}));
  testing::SignedIn ana{server, "ana"};
  ana.key(toolkit::Key::K, {.ctrl = true, .command = true});
  ana.type("dan");
  ana.key(toolkit::Key::Enter);
  CHECK(app::place(ana.app).channel == alone);
}

TEST_CASE("quick switcher: a whole name comes before its beginning, and that before what has it elsewhere") {
  testing::Server server;
  const auto rename = [&](const char* name, const char* shown) {
    change_user(server.world, server.person(name), object({{"global_name", shown}}));
  };
  rename("ben", "Ann");
  rename("dan", "Hannah");
  rename("eve", "Anna");
  const auto converse = [&](const char* with) {
    const json::Value people = object({{"recipients", list({server.person(with).id})}});
    const Snowflake id = id_of(server.ask("ana", "POST", "/users/@me/channels", people).body["id"]);
    server.ask(with, "POST", "/channels/" + to_string(id) + "/messages", object({{"content", "Hello"}}));
    return id;
  };
  const Snowflake ann = converse("ben"), anna = converse("eve");
  converse("dan");
  testing::SignedIn ana{server, "ana"};
  for (const auto& [typed, found] : {std::pair("ann", ann), {"anna", anna}, {"an", anna}}) {
    ana.key(toolkit::Key::K, {.ctrl = true, .command = true});
    ana.type(typed);
    ana.key(toolkit::Key::Enter);
    CAPTURE(std::string(typed));
    CHECK(app::place(ana.app).channel == found);
  }
}

TEST_CASE("quick switcher: it finds forums and channels that one hasn't chosen to see") {
  testing::Server server;
  server.ask("ana", "PATCH", "/users/@me/guilds/settings",
             object({{"guilds", object({{"100", object({{"flags", 1 << 14}})}})}}));
  testing::SignedIn ana{server, "ana"};
  app::open_guild(ana.app, WORKSHOP);
  for (const auto& [typed, found] : {std::pair("recipes", RECIPES), {"questions", QUESTIONS}}) {
    ana.key(toolkit::Key::K, {.ctrl = true, .command = true});
    ana.type(typed);
    ana.key(toolkit::Key::Enter);
    CAPTURE(std::string(typed));
    CHECK(app::place(ana.app).channel == found);
  }
}

TEST_CASE("quick switcher: it leads to the message box, also of the channel that is open already") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  ana.click("Pinned Messages");
  ana.key(toolkit::Key::Escape);
  ana.key(toolkit::Key::K, {.ctrl = true, .command = true});
  ana.type("#general");
  ana.key(toolkit::Key::Enter);
  CHECK(app::place(ana.app).channel == GENERAL);
  CHECK(ana.screen.ctx().has_focus(app::message_box(ana.app, GENERAL)));
}

TEST_CASE("quick switcher: a button that goes with its press doesn't leave the keyboard to what had it before") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  const auto tab_to = [&](const char* label) {
    const toolkit::Id wanted = ana.screen.find(label)->id;
    for (int i = 0; i < 60 && !ana.screen.ctx().has_focus(wanted); ++i) ana.key(toolkit::Key::Tab);
  };
  for (int i = 0; i < 60; ++i)
    server.ask("ben", "POST", "/channels/112/messages", object({{"content", "words " + std::to_string(i)}}));
  server.settle();
  tab_to("Mute");
  ana.key(toolkit::Key::K, {.ctrl = true, .command = true});
  ana.type("#recipes");
  ana.key(toolkit::Key::Enter);
  tab_to("Mark As Read");
  ana.key(toolkit::Key::Enter);
  for (int i = 0; i < 4; ++i) ana.frame();
  CHECK(ana.screen.ctx().has_focus(app::message_box(ana.app, RECIPES)));
}

TEST_CASE("quick switcher: Tab leads to each result, and what is typed there goes on with the query") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  const auto focused = [&] {
    const auto* widget = ana.screen.find(ana.screen.ctx().focused().value_or(toolkit::Id{}));
    return widget ? widget->label : "";
  };
  ana.key(toolkit::Key::K, {.ctrl = true, .command = true});
  ana.type("#g");
  ana.key(toolkit::Key::Tab);
  const std::string first = focused();
  CHECK(first.starts_with("#"));
  ana.type("eneral");
  CHECK(focused() == "Where would you like to go?");
  ana.key(toolkit::Key::Tab);
  CHECK(focused() == "#general");
  ana.key(toolkit::Key::Enter);
  CHECK(store::channel(ana.app.store(), app::place(ana.app).channel.value())->name == "general");
}

}
