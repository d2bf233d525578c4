#include <algorithm>
#include <ostream>

#include <doctest/doctest.h>
#include <fmt/format.h>

#include "app/account/account_switch.h"
#include "app/desktop/window.h"
#include "app/messages/chat_sight.h"
#include "app/wishes/settings.h"
#include "calls/camera.h"
#include "discord/testing/edits.h"
#include "local/prefs/notifications.h"
#include "main/frame_steps.h"
#include "main/tray_menu.h"
#include "media/program_icon.h"
#include "platform/tray/testing/desktop.h"
#include "testing/seated.h"
#include "testing/signed_in.h"
#include "ui/media_viewer/media_viewer.h"

namespace {

using namespace discord::testing;
using toolkit::WindowCommand;

struct InTray {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  tray::testing::Desktop desktop;

  InTray() {
    desktop.start_panel();
    app::start_tray(ana.app, client::tray_menu());
    REQUIRE(until([&] { return app::is_tray_shown(ana.app); }));
  }

  bool until(const std::function<bool()>& condition) {
    return server.until([&] {
      ana.screen.advance(1);
      return condition();
    });
  }

  // True: the program keeps running.
  bool close_window() {
    const auto& output = ana.screen.frame([&](toolkit::Context& ctx) {
      ctx.input().window.close_requested = true;
      client::run_frame(ana.app, ctx);
    });
    return std::ranges::count(output.commands, WindowCommand::CancelClose, &WindowCommand::kind) > 0;
  }
};

}

TEST_CASE_FIXTURE(InTray,
                  "tray: closing hides the window only where the user can get it back, and never stops a quit") {
  SUBCASE("with a panel") {
    CHECK(close_window());
    CHECK(app::is_window_hidden(ana.app));
    desktop.click_icon();
    CHECK(until([&] { return !app::is_window_hidden(ana.app); }));
  }
  SUBCASE("the panel has gone") {
    desktop.stop_panel();
    REQUIRE(until([&] { return !app::is_tray_shown(ana.app); }));
    CHECK_FALSE(close_window());
  }
  SUBCASE("not wanted") {
    ana.app.state<prefs::Notifications>().minimize_to_tray = false;
    CHECK_FALSE(close_window());
  }
  SUBCASE("quitting") {
    desktop.choose("Quit");
    CHECK(until([&] { return !close_window(); }));
  }
}

TEST_CASE_FIXTURE(InTray, "tray: the camera's preview doesn't go on in a window that was closed") {
  testing::seat(server, ana, LOUNGE);
  ana.app.state<camera::Camera>().preview_open = true;
  server.settle();
  REQUIRE(ana.app.state<camera::Camera>().preview_open);
  REQUIRE(close_window());
  CHECK_FALSE(ana.app.state<camera::Camera>().preview_open);
}

TEST_CASE_FIXTURE(InTray, "tray: a maximised window that was closed while minimised comes back maximised") {
  for (const toolkit::WindowInfo& info :
       {toolkit::WindowInfo{.maximized = true}, {.minimized = true, .maximized = false, .close_requested = true}})
    ana.screen.frame([&](toolkit::Context& ctx) {
      ctx.input().window = info;
      client::run_frame(ana.app, ctx);
    });
  const auto& output = ana.screen.frame([&](toolkit::Context&) { app::show_window(ana.app); });
  CHECK(std::ranges::count(output.commands, WindowCommand::Maximized, &WindowCommand::kind) == 1);
}

TEST_CASE_FIXTURE(InTray, "tray: a mention is announced and counted on the icon, and a click on it opens its channel") {
  REQUIRE(close_window());
  const uint32_t before = desktop.look().count;
  post_message(server.world, server.channel(RECIPES), server.person("ben"),
               json::object({{"content", "<@" + to_string(server.person("ana").id) + "> soup"}}));

  REQUIRE(until([&] { return !desktop.notifications().empty() && desktop.look().count > before; }));
  CHECK(desktop.notifications()[0].title == "ben (#recipes, Kitchen Table)");
  CHECK(desktop.notifications()[0].text == "@ana soup");
  CHECK(desktop.look().icon.rgba == media::badged_program_icon({true, desktop.look().count}).rgba);

  ana.app.state<prefs::Notifications>().unread_badge = false;
  CHECK(until([&] { return desktop.look().count == 0 && desktop.look().description.empty(); }));

  SUBCASE("behind the settings") {
    app::wishes::OpenUserSettings{"SYSTEM"}(ana.app);
  }
  SUBCASE("behind a picture") {
    ui::media_viewer::open(ana.app, {.address = "https://pictures.test/a.png"});
  }
  SUBCASE("behind the login of another account") {
    app::begin_add_account(ana.app);
  }
  server.settle();
  REQUIRE_FALSE(app::chat_in_sight(ana.app));
  desktop.click_notification(0);
  CHECK(until([&] { return app::chat_in_sight(ana.app) == RECIPES; }));
  CHECK_FALSE(app::is_window_hidden(ana.app));
}

TEST_CASE_FIXTURE(InTray,
                  "tray: a notification goes once its message is read elsewhere or deleted, or its account left") {
  const json::Value told =
      post_message(server.world, server.channel(RECIPES), server.person("ben"),
                   json::object({{"content", "<@" + to_string(server.person("ana").id) + "> soup"}}));
  const std::string message = "/channels/" + to_string(RECIPES) + "/messages/" + to_string(id_of(told["id"]));
  REQUIRE(until([&] { return !desktop.notifications().empty(); }));
  SUBCASE("read") {
    server.ask("ana", "POST", message + "/ack", json::object({}));
  }
  SUBCASE("deleted") {
    server.ask("ben", "DELETE", message);
  }
  SUBCASE("or another account is signed in") {
    app::login_with_token(ana.app, server.person("ben").token, server.world.address);
  }
  CHECK(until([&] { return desktop.notifications()[0].text.empty(); }));
}

TEST_CASE_FIXTURE(InTray, "tray: what was missed is announced, unless it is read or deleted meanwhile") {
  REQUIRE(close_window());
  const auto mention = [&](Snowflake channel, std::string_view text) {
    const std::string content = fmt::format("<@{}> {}", server.person("ana").id.value, text);
    return id_of(post_message(server.world, server.channel(channel), server.person("ben"),
                              json::object({{"content", content}}))["id"]);
  };
  const json::Value people = json::list({to_string(server.person("ana").id)});
  const auto opened = server.ask("ben", "POST", "/users/@me/channels", json::object({{"recipients", people}}));
  const Snowflake conversation = id_of(opened.body["id"]);
  server.settle();
  SUBCASE("the connection was lost") {
    server.gateway.drop({});
  }
  SUBCASE("the connection has stalled") {}
  mention(PANTRY, "soup");
  for (const Snowflake channel : {RECIPES, conversation}) {
    const std::string read = to_string(mention(channel, "leek"));
    server.ask("ana", "POST", "/channels/" + to_string(channel) + "/messages/" + read + "/ack", json::object({}));
  }
  server.ask("ana", "DELETE", "/channels/" + to_string(conversation));
  server.ask("ana", "DELETE", "/channels/114/messages/" + to_string(mention(PANTRY, "salt")));
  REQUIRE(server.until([&] { return desktop.heard_notifications() > 0; }));
  CHECK(desktop.notifications()[0].text == "@ana soup");
}

TEST_CASE_FIXTURE(InTray, "tray: the settings show a notification on request") {
  app::wishes::OpenUserSettings{"NOTIFICATIONS"}(ana.app);
  REQUIRE(ana.shows("Test notification"));
  ana.click("Show");
  CHECK(until([&] { return desktop.notifications().size() == 1; }));
}

TEST_CASE_FIXTURE(InTray, "tray: a reset is asked about first") {
  CHECK(desktop.menu() == tray::Menu{"Open", "About", "Reset TalVerno", "", "Restart", "Quit"});
  for (const bool agrees : {false, true}) {
    desktop.choose("Reset TalVerno");
    REQUIRE(until([&] { return ana.shows("Yes"); }));
    ana.click(agrees ? "Yes" : "Cancel");
    CHECK(until([&] { return ana.app.state<client::ResetWanted>().is_wanted == agrees; }));
    ana.screen.advance(1);
    server.settle();
  }
  CHECK_FALSE(close_window());
}
