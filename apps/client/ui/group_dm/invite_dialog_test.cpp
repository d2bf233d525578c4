#include <doctest/doctest.h>

#include "app/navigation.h"
#include "store/channels.h"
#include "testing/clicks.h"
#include "ui/group_dm/invite_dialog.h"
#include "ui/group_dm/leave_dialog.h"

namespace {

using discord::model::Snowflake;
using toolkit::Key;

void befriend_ana(testing::Server& server, std::initializer_list<const char*> names) {
  const auto path = [&](const char* name) { return "/users/@me/relationships/" + to_string(server.person(name).id); };
  for (const char* name : names) {
    server.ask("ana", "PUT", path(name), json::object({}));
    server.ask(name, "PUT", path("ana"), json::object({}));
  }
}

TEST_CASE("group DM: friends are picked in the search field, and refused additions share one toast") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  befriend_ana(server, {"ben", "cleo", "dan", "eve"});
  // Without the sidebar, which has a "Create Message" of its own.
  ana.draw_only = [&](toolkit::Context& ctx) { ui::group_dm::draw_invite_dialog(ana.app, ctx); };
  ui::group_dm::open_new_message(ana.app);
  CHECK(ana.shows("Add friends to group DMs."));
  ana.type("cl");
  CHECK_FALSE(ana.screen.find("Dan Okafor"));
  ana.key(Key::Backspace);
  ana.key(Key::Backspace);
  for (const char* name : {"ben", "cleo"}) ana.click(name);
  ana.click("Search");
  ana.type("d");
  for (int i = 0; i < 4; ++i) {  // Backspace is held: it deletes the letter, but no person
    ana.screen.event(toolkit::event::KeyPress{.key = Key::Backspace, .pressed = true});
    ana.frame();
  }
  ana.click("Create Message");

  ana.draw_only = {};
  const Snowflake group = app::place(ana.app).channel.value();
  CHECK(store::channel(ana.app.store(), group)->recipients.size() == 2);
  ana.click("Invite to Group DM");
  for (const char* name : {"dan", "eve"}) {
    ana.click(name);
    server.fault("/channels/" + to_string(group) + "/recipients/" + to_string(server.person(name).id),
                 {.status = 403, .code = 50013});
  }
  ana.click("Add");
  server.settle();
  const auto texts = ana.screen.texts();
  CHECK(std::ranges::count_if(texts, [](const auto& shown) { return shown.text.starts_with("Couldn't add"); }) == 1);
  CHECK(std::ranges::any_of(texts, [](const auto& shown) { return shown.text.starts_with("Couldn't add 2 people"); }));

  ana.click("Add");  // both are still picked
  CHECK(ana.shows("Members—5"));
}

TEST_CASE("group DM: by keyboard, Enter takes whom the search has found, and then all of them") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  befriend_ana(server, {"ben", "cleo", "dan"});
  ui::group_dm::open_new_message(ana.app);
  for (const char* name : {"be", "cle", "nobody", ""}) {
    ana.shows("");
    ana.type(name);
    ana.key(Key::Enter);
    if (std::string_view(name) == "nobody")
      for (int i = 0; i < 6; ++i) ana.key(Key::Backspace);
  }
  const auto* group = store::channel(ana.app.store(), app::place(ana.app).channel.value());
  CHECK(group->recipients.size() == 2);
}

TEST_CASE("group DM: a group that is made after its dialog was closed leaves the next dialog alone") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  befriend_ana(server, {"ben", "cleo"});
  ana.draw_only = [&](toolkit::Context& ctx) { ui::group_dm::draw_invite_dialog(ana.app, ctx); };
  ui::group_dm::open_new_message(ana.app);
  for (const char* name : {"ben", "cleo"}) ana.click(name);
  server.fault("/users/@me/channels", {.kind = discord::testing::Fault::Stall, .method = "POST"});
  ana.click("Create Message");
  ana.key(Key::Escape);
  CHECK_FALSE(ana.shows("New Message"));

  ui::group_dm::open_new_message(ana.app);
  server.release();
  CHECK(ana.shows("New Message"));
}

TEST_CASE("group DM: the others are told who has left, unless that was to be silent") {
  for (const bool is_silent : {false, true}) {
    testing::Server server;
    testing::SignedIn ana{server, "ana"};
    const json::Value others = json::list({to_string(server.person("ben").id), to_string(server.person("cleo").id)});
    const auto group = server.ask("ana", "POST", "/users/@me/channels", json::object({{"recipients", others}}));
    ana.settle();
    const Snowflake id = *discord::model::id_from(group.body["id"]);
    ui::group_dm::ask_to_leave(ana.app, id);
    ana.settle();
    if (is_silent) ana.click("Leave without notifying other members");
    testing::click_last(ana, "Leave Group");
    CHECK(server.channel(id).messages.empty() == is_silent);
  }
}

}
