#include <doctest/doctest.h>

#include "app/navigation.h"
#include "app/settings/account_document.h"
#include "discord/model/type_numbers.h"
#include "discord/routes/guilds.h"
#include "discord/testing/edits.h"
#include "store/channels.h"
#include "store/members.h"
#include "store/notification_settings.h"
#include "testing/clicks.h"
#include "testing/service_ahead.h"
#include "testing/signed_in.h"
#include "ui/guild_menu/dialogs.h"
#include "ui/server/server_dialogs.h"

namespace {

using namespace discord::model;
using namespace ui::guild_menu;

struct Kitchen {
  testing::Server server;
  testing::SignedIn ana{server, "ana"}, elsewhere{server, "ana"};
  Snowflake guild = *app::place(ana.app).guild, general = *app::place(ana.app).channel;

  void open(void (*dialog)(app::App&, Snowflake)) {
    ana.app.later([=, this](app::App& app) { dialog(app, guild); });
    ana.frame();
    server.settle();
  }

  void scroll_down() {
    ana.screen.wheel({0, -2000});
    for (int i = 0; i < 30; ++i) ana.frame();  // the scrolling takes some frames
  }
};

}

TEST_CASE_FIXTURE(Kitchen, "notification settings and a channel's override reach my other client") {
  open(open_notification_settings);
  ana.click("Only @mentions");
  CHECK(store::guild_notifications(elsewhere.app.store(), guild).level == notification_level::ONLY_MENTIONS);
  scroll_down();
  ana.click("Select a channel or category…");
  ana.click("# general");
  CHECK(store::channel_notifications(elsewhere.app.store(), general).level == notification_level::ONLY_MENTIONS);
  scroll_down();
  for (const bool is_muted : {true, false, true}) {
    ana.click("# general: Mute");
    CHECK(store::channel_muted(elsewhere.app.store(), general) == is_muted);
  }
  ana.click("Remove notification override for # general");
  CHECK_FALSE(store::channel_muted(elsewhere.app.store(), general));
  CHECK_FALSE(store::channel_notifications(elsewhere.app.store(), general).level);
}

TEST_CASE_FIXTURE(Kitchen, "a channel that is muted for an hour isn't muted for good") {
  ana.right_click("general");
  ana.click("Mute Channel");
  ana.click("For 1 Hour");
  const std::string& until = store::channel_notifications(elsewhere.app.store(), general).muted_until;
  CHECK(until > discord::testing::timestamp(1800));
  CHECK(until < discord::testing::timestamp(5400));
}

TEST_CASE_FIXTURE(Kitchen, "a privacy switch changes this server's entry and keeps the others") {
  json::Value& settings = server.person("ana").documents["settings"];
  settings = json::object({{"restricted_guilds", json::list({"7"})}});
  open(open_privacy_settings);
  ana.click("Share my activity");
  CHECK(settings["activity_restricted_guild_ids"] == json::list({guild}));
  app::set_in_list_setting(ana.app, "restricted_guilds", guild, true);
  server.settle();
  CHECK(settings["restricted_guilds"] == json::list({"7", guild}));
}

TEST_CASE("privacy settings that can't be loaded say so and are asked for again") {
  testing::Server server;
  server.fault("/users/@me/settings", {.status = 403, .times = 100});
  testing::SignedIn ana{server, "ana"};
  open_privacy_settings(ana.app, discord::testing::KITCHEN);
  REQUIRE(ana.shows("Couldn't load this"));
  const size_t asked = server.seen("/users/@me/settings").size();
  ana.click("Try Again");
  CHECK(server.seen("/users/@me/settings").size() > asked);
}

TEST_CASE_FIXTURE(Kitchen, "an active thread is opened from the server's menu by the keyboard") {
  ana.screen.move(ana.screen.find(toolkit::Id::of("server_header"))->rect.center());
  ana.screen.press();
  ana.frame();
  ana.screen.release();
  REQUIRE(ana.shows("Active Threads"));
  const toolkit::Id row = ana.screen.find("Active Threads")->id;
  for (int i = 0; i < 12 && ana.app.ctx().focused() != row; ++i) ana.key(toolkit::Key::ArrowDown);
  ana.key(toolkit::Key::Enter);
  REQUIRE(ana.shows("# QUESTIONS"));
  ana.key(toolkit::Key::Tab);
  ana.key(toolkit::Key::Enter);
  CHECK(store::channel(ana.app.store(), *app::place(ana.app).channel)->parent_id == discord::testing::QUESTIONS);
}

TEST_CASE_FIXTURE(Kitchen,
                  "a raid is reported to a server that has a channel for alerts, and else nothing is said to be") {
  const char* told = "Nothing was reported";
  SUBCASE("without a channel") {}
  SUBCASE("with one") {
    server.guild(guild).record.set("safety_alerts_channel_id", general);
    told = "Raid report submitted";
  }
  open(open_raid_report);
  ana.click("Spamming DMs");
  ana.click("Submit");
  CHECK(ana.shows(told));
  CHECK(server.seen(discord::routes::report_raid(guild).path).size() == (ana.shows("Raid report submitted") ? 1 : 0));
}

TEST_CASE_FIXTURE(Kitchen, "paused invites show as paused when the dialog is opened again") {
  open(open_security_actions);
  ana.click("Pause Invites");
  ana.click("Save");
  open(open_security_actions);
  ana.click("Pause DMs");
  ana.click("Save");
  const json::Value& incidents = server.guild(guild).record["incidents_data"];
  CHECK_FALSE(incidents["invites_disabled_until"].is_null());
  CHECK_FALSE(incidents["dms_disabled_until"].is_null());
}

TEST_CASE_FIXTURE(Kitchen, "a pause that another moderator has begun keeps its end, whatever I save") {
  const std::string tomorrow = discord::testing::timestamp(24 * 3600);
  const auto pause_invites = [&] {
    server.guild(guild).record.set("incidents_data", json::object({{"invites_disabled_until", tomorrow}}));
  };
  const auto saved = [&](const char* field) { return server.guild(guild).record["incidents_data"][field]; };
  SUBCASE("before I opened the dialog") {
    pause_invites();
    open(open_security_actions);
    CHECK(ana.shows("Ends in a day"));
  }
  SUBCASE("while it was open") {
    open(open_security_actions);
    pause_invites();
  }
  ana.click("Pause DMs");
  ana.click("Save");
  CHECK(saved("invites_disabled_until") == tomorrow);
  CHECK_FALSE(saved("dms_disabled_until").is_null());

  open(open_security_actions);
  ana.click("Pause Invites");
  ana.click("Save");
  CHECK(saved("invites_disabled_until").is_null());
  CHECK_FALSE(saved("dms_disabled_until").is_null());
}

TEST_CASE_FIXTURE(Kitchen, "invites that are paused for good can be let in again") {
  server.guild(guild).record.set("features", json::list({"INVITES_DISABLED", "COMMUNITY"}));
  tell_guild_changed(server.world, server.guild(guild));
  open(open_security_actions);
  ana.click("Pause Invites");
  ana.click("Save");
  CHECK(server.guild(guild).record["features"] == json::list({"COMMUNITY"}));
}

TEST_CASE_FIXTURE(Kitchen, "a pause that goes on is shown and prolonged by the service's clock") {
  const testing::ServiceAhead ahead(std::chrono::hours(2));
  const std::string soon = discord::testing::timestamp(3 * 3600 + 60);
  server.ask("ana", "PUT", "/guilds/100/incident-actions", json::object({{"invites_disabled_until", soon}}));
  open(open_security_actions);
  CHECK(ana.shows("Ends in an hour"));
  ana.click("2 hours");
  ana.click("24 hours");
  ana.click("Save");
  const json::Value& incidents = server.guild(guild).record["incidents_data"];
  CHECK(incidents["invites_disabled_until"].text() > discord::testing::timestamp(25 * 3600));
  CHECK(incidents["dms_disabled_until"].is_null());
}

TEST_CASE_FIXTURE(Kitchen, "my nickname and pronouns in a server are saved and shown again") {
  open(ui::server::open_server_profile);
  ana.type("Chef");
  ana.click("PRONOUNS");
  ana.type("she/her");
  ana.key(toolkit::Key::Enter);
  CHECK(store::member(elsewhere.app.store(), guild, ana.app.store()->me->id)->nick == "Chef");
  open(ui::server::open_server_profile);
  CHECK(ana.shows("she/her"));
}

TEST_CASE_FIXTURE(Kitchen, "a server where only muted channels are unread can be marked as read") {
  using discord::testing::RECIPES;
  store::change_channel_notifications(ana.app.store(), guild, RECIPES, {.muted = true}, store::AsOf::mine());
  const auto is_offered = [&] {
    ana.right_click("Kitchen Table");
    return ana.screen.find("Mark as Read")->enabled;
  };
  if (is_offered()) ana.click("Mark as Read");
  REQUIRE_FALSE(is_offered());
  post_message(server.world, server.channel(RECIPES), server.person("ben"), json::object({{"content", "leek"}}));
  REQUIRE(is_offered());
  ana.click("Mark as Read");
  CHECK_FALSE(is_offered());
}
