#include <doctest/doctest.h>

#include "app/pages.h"
#include "app/settings/account_document.h"
#include "app/settings/spoiler_mode.h"
#include "app/wishes/settings.h"
#include "local/prefs/applied.h"
#include "store/store.h"
#include "style/palette.h"
#include "testing/signed_in.h"
#include "text/i18n.h"

namespace {

struct AppearancePage {
  AppearancePage() {
    ana.app.later(app::wishes::OpenUserSettings{"APPEARANCE"});
    server.settle();
  }

  void scroll_to(std::string_view section) {
    ana.click(section);
    for (int i = 0; i < 60; ++i) ana.frame();
  }

  testing::Server server;
  testing::SignedIn ana{server, "ana"};
};

TEST_CASE_FIXTURE(AppearancePage, "appearance: a base theme ends the colour theme and goes to the account") {
  ana.click("Memory Lane");
  CHECK(prefs::applied().appearance.theme_color == "preset:16");
  CHECK(palette::current().gradient);

  ana.click("Onyx");

  CHECK(palette::current() == palette::for_theme("onyx"));
  CHECK(server.person("ana").documents["settings"]["theme"].text() == "midnight");
}

TEST_CASE_FIXTURE(AppearancePage, "appearance: a preference applies at once, and the account's settings last") {
  scroll_to("Layout");
  ana.click(i18n::translate("Show Favourites server"));
  scroll_to("Messages");
  ana.click("Compact messages");
  ana.click("Show embeds");
  ana.click("On click");
  ana.click("Always");
  CHECK(prefs::applied().chat.compact);

  testing::SignedIn elsewhere{server, "ana"};
  CHECK_FALSE(app::read_bool_setting(elsewhere.app, "render_embeds", true));
  CHECK(elsewhere.app.state<app::SpoilerMode>() == app::SpoilerMode::Always);
  CHECK(elsewhere.app.store()->show_favourites);
}

TEST_CASE_FIXTURE(AppearancePage, "appearance: what another device of the account changes shows here, too") {
  const auto change_elsewhere = [&](const char* key, json::Value value) {
    ana.screen.advance(1);  // the settings are asked for once a second
    server.ask("ana", "PATCH", "/users/@me/settings", json::object({{key, std::move(value)}}));
    server.settle();
  };
  ana.click("Ash");
  change_elsewhere("render_embeds", false);
  CHECK_FALSE(app::read_bool_setting(ana.app, "render_embeds", true));
  CHECK(palette::current() == palette::for_theme("ash"));
  change_elsewhere("theme", "midnight");
  CHECK(palette::current() == palette::for_theme("onyx"));

  ana.click("Save the theme to my account");
  change_elsewhere("theme", "light");
  CHECK(palette::current() == palette::for_theme("onyx"));
  ana.click("Save the theme to my account");

  // The other device picks a theme before this one has read its own pick back from the service.
  server.fault("/users/@me/settings", {.status = 502, .method = "GET"});
  ana.click("Dark");
  server.settle();
  change_elsewhere("theme", "darker");
  CHECK(palette::current() == palette::for_theme("ash"));

  // A service that knows only "dark" doesn't take back a shade of it.
  server.fault("/users/@me/settings", {.status = 502, .method = "GET"});
  ana.click("Onyx");
  server.settle();
  change_elsewhere("theme", "dark");
  CHECK(palette::current() == palette::for_theme("onyx"));

  server.fault("/users/@me/settings", {.status = 502, .method = "GET"});
  change_elsewhere("render_embeds", true);
  CHECK_FALSE(app::read_bool_setting(ana.app, "render_embeds", false));
  app::gateway_returned(ana.app);  // the gateway is back
  server.settle();
  CHECK(app::read_bool_setting(ana.app, "render_embeds", false));
}

TEST_CASE_FIXTURE(AppearancePage, "appearance: the first theme that any device saves to the account shows here, too") {
  server.ask("ana", "PATCH", "/users/@me/settings", json::object({{"theme", "light"}}));
  server.settle();
  CHECK(palette::current() == palette::for_theme("light"));
}

TEST_CASE_FIXTURE(AppearancePage, "appearance: a setting that the service refuses is taken back") {
  scroll_to("Messages");
  server.fault("/users/@me/settings", {.status = 400});

  ana.click("Show reactions");

  CHECK(ana.shows("Couldn't save that setting"));
  CHECK(app::read_bool_setting(ana.app, "render_reactions", true));
}

}
