#include <doctest/doctest.h>

#include "app/desktop/leaving.h"
#include "app/people/profiles.h"
#include "local/prefs/privacy.h"
#include "store/users.h"
#include "testing/convergence/lost_line.h"
#include "testing/signed_in.h"
#include "ui/profile/full_profile_host.h"
#include "ui/profile/popout_host.h"
#include "ui/profile/sections/note.h"

namespace {

using namespace discord::testing;
using namespace std::chrono_literals;

TEST_CASE("note: Escape saves it, and one that isn't known can't be overwritten") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  const Snowflake ben = server.person("ben").id;
  server.fault("/users/@me/notes", {.status = 500, .method = "GET"});
  ui::profile::open_full_profile(ana.app, {.id = ben, .username = "ben"});
  CHECK_FALSE(ana.shows("Click to add a note"));

  ana.click("Try Again");
  ana.click("Click to add a note");
  ana.type("Bakes.");
  ana.key(toolkit::Key::Escape);
  CHECK(server.person("ana").documents["notes"][to_string(ben)].text() == "Bakes.");
}

TEST_CASE("note: Streamer Mode hides it in the profile and under the pointer") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  const store::User ben = *store::user(ana.app.store(), server.person("ben").id);
  ui::profile::save_note(ana.app, ben.id, "Bakes.");
  SUBCASE("profile") {
    ui::profile::open_full_profile(ana.app, ben);
  }
  SUBCASE("pointer") {
    ui::profile::toggle_user_popout(ana.app, ben, KITCHEN, {300, 100});
    ana.screen.move({400, 300});  // its button shows while the pointer is over the profile
    ana.settle();
    ana.screen.move(ana.screen.find("Add Note (only visible to you)")->rect.center());
    ana.settle();
    ana.screen.advance(1);
  }
  REQUIRE(ana.shows("Bakes."));
  ana.app.state<prefs::StreamerMode>().streamer_mode = true;
  ana.settle();
  ana.screen.advance(1);
  CHECK_FALSE(ana.shows("Bakes."));
}

TEST_CASE("note: it ends where the service would refuse it, and tells so") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  const Snowflake ben = server.person("ben").id;
  ui::profile::open_full_profile(ana.app, {.id = ben, .username = "ben"});
  ana.click("Click to add a note");
  ana.type(std::string(300, 'n'));
  CHECK(ana.shows("256 / 256"));
  ana.key(toolkit::Key::Escape);
  CHECK(server.person("ana").documents["notes"][to_string(ben)].text() == std::string(256, 'n'));
}

TEST_CASE("note: one that is being written is saved before a reload, and before the program ends") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  const Snowflake ben = server.person("ben").id;
  ui::profile::open_full_profile(ana.app, {.id = ben, .username = "ben"});
  ana.click("Click to add a note");
  ana.type("Bakes.");
  SUBCASE("reload") {
    ana.key(toolkit::Key::R, {.ctrl = true});
  }
  SUBCASE("end") {
    bool ends = false;
    app::leave(ana.app, [&](app::App&) { ends = true; });
    CHECK(server.until([&] { return ends; }));
  }
  CHECK(server.person("ana").documents["notes"][to_string(ben)].text() == "Bakes.");
}

TEST_CASE("note: one that was written on another device shows here") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  const Snowflake ben = server.person("ben").id;
  ui::profile::open_full_profile(ana.app, {.id = ben, .username = "ben"});
  CHECK(ana.shows("Click to add a note"));
  const auto write = [&](std::string_view text) {
    server.ask("ana", "PUT", "/users/@me/notes/" + to_string(ben), json::object({{"note", text}}));
  };
  write("Likes olives.");
  CHECK(ana.shows("Likes olives."));

  server.gateway.forget();
  server.gateway.drop({});
  write("Likes figs.");
  CHECK(server.until([&] { return ana.shows("Likes figs."); }));
}

TEST_CASE_FIXTURE(testing::LostLine,
                  "note: one that was written before the session was lost gives way to another device's newer one") {
  const Snowflake ben = server.person("ben").id;
  const std::string path = "/users/@me/notes/" + to_string(ben);
  server.weather = [](const Seen& seen) { return seen.method == "PUT" ? Fate::LateAnswer : Fate::Fine; };
  ui::profile::save_note(ana.app, ben, "Likes olives.");
  ana.settle();
  server.weather = nullptr;
  server.gateway.forget();
  server.ask("ana", "PUT", path, json::object({{"note", "Likes figs."}}));
  pass(6s);
  CHECK(ui::profile::note_about(ana.app, ben) == "Likes olives.");
  server.release();
  pass(1s);
  ui::profile::note_about(ana.app, ben);
  pass(1s);
  CHECK(ui::profile::note_about(ana.app, ben) == "Likes figs.");
}

TEST_CASE("profiles: one that failed is asked for again when it is shown again") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  const Snowflake ben = server.person("ben").id;
  server.fault("/users/" + to_string(ben) + "/profile", {.status = 500});
  for (const bool is_there : {false, true}) {
    app::load_profile(ana.app, ben);
    server.settle();
    for (int i = 0; i < 3; ++i) ana.frame();
    CHECK((app::find_profile(ana.app, ben) != nullptr) == is_there);
  }
}

}
