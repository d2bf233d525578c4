/*
 * Drives the moderation page through a simulated server and a client's screen. A test sets up the
 * guild's raw fields, opens the page, clicks by visible caption, and then checks the last request
 * body, the state of the widgets or the server's own record. Changes made on the server after the
 * page is open reach the client only through tell_guild_changed.
 */
#include <doctest/doctest.h>

#include "discord/testing/edits.h"
#include "testing/server_settings.h"

namespace {

using namespace discord::testing;
using json::list, json::object;
using Owner = ::testing::ServerSettingsTab;

TEST_CASE_FIXTURE(Owner, "safety: each choice is sent at once, and alone") {
  open("MODERATION");
  click("High");
  // The whole body is compared, so a field sent along with the changed one would fail the test.
  // High is the fourth level, counted from 0.
  CHECK(last_body("PATCH", "/guilds/100") == object({{"verification_level", 3}}));
  CHECK(ana.screen.find("High")->value == "on");

  click("Filter messages from all members");
  CHECK(last_body("PATCH", "/guilds/100") == object({{"explicit_content_filter", 2}}));
}

TEST_CASE_FIXTURE(Owner, "safety: a community keeps a verification level, and a refusal keeps the choice") {
  kitchen() = merged(kitchen(), object({{"features", list({"COMMUNITY"})}, {"verification_level", 1}}));
  open("MODERATION");
  click("None");
  CHECK(last_body("PATCH", "/guilds/100").is_null());

  server.fault("/guilds/100", {.status = 403, .code = 50013});
  // PATCH requests are held back until release(), which gives the test a moment between the click
  // and the refusal to look at the screen.
  server.weather = [](const Seen& seen) { return seen.method == "PATCH" ? Fate::LateRequest : Fate::Fine; };
  click("Medium");
  CHECK(ana.screen.find("Medium")->value == "on");  // on its way
  CHECK_FALSE(ana.screen.find("High")->enabled);
  // The lock covers the other sections too, as they ask the same is_changing_guild.
  CHECK_FALSE(ana.screen.find("Filter messages from all members")->enabled);
  server.weather = {};
  server.release();
  CHECK(ana.shows("Couldn't save the server settings"));
  // The refused level is gone from the screen, and level 1 from the setup is shown again.
  CHECK(ana.screen.find("Low")->value == "on");
}

TEST_CASE_FIXTURE(Owner, "safety: alerts need a channel, and choosing one turns them on") {
  // A community without an alerts channel: the switch must show off, whatever the features imply.
  kitchen().set("features", list({"COMMUNITY"}));
  open("MODERATION");
  scroll_to(ana, "Activity Alerts");
  CHECK(ana.screen.find("Activity Alerts")->value == "off");
  kitchen().set("features", list());
  tell_guild_changed(server.world, server.guild(KITCHEN));
  click("Activity Alerts");
  // Without a channel the switch is disabled, so the click sends nothing.
  CHECK(last_body("PATCH", "/guilds/100").is_null());

  click("Select a channel");
  pick("pantry");
  // One request carries both the channel and the feature that turns the alerts on.
  CHECK(last_body("PATCH", "/guilds/100") ==
        object({{"safety_alerts_channel_id", PANTRY}, {"features", list({"NON_COMMUNITY_RAID_ALERTS"})}}));

  click("Activity Alerts");
  CHECK(kitchen()["features"] == list());
}

TEST_CASE_FIXTURE(Owner, "safety: taking the alerts' channel away turns them off") {
  kitchen().set("features", list({"NON_COMMUNITY_RAID_ALERTS"}));
  kitchen().set("safety_alerts_channel_id", PANTRY);
  open("MODERATION");

  click("pantry");
  // The entry with the placeholder's words is the empty choice, sent as a null channel.
  pick("Select a channel");

  CHECK(last_body("PATCH", "/guilds/100") == object({{"safety_alerts_channel_id", nullptr}, {"features", list()}}));
}

TEST_CASE_FIXTURE(Owner, "safety: a switch keeps the features that somebody else has added meanwhile") {
  kitchen().set("safety_alerts_channel_id", PANTRY);
  kitchen().set("features", list({"NON_COMMUNITY_RAID_ALERTS"}));
  open("MODERATION");
  // This feature arrives after the page was opened. The edit has to start from the current list,
  // or switching the alerts off would remove it as well.
  kitchen().set("features", list({"NON_COMMUNITY_RAID_ALERTS", "INVITES_DISABLED"}));
  tell_guild_changed(server.world, server.guild(KITCHEN));

  click("Activity Alerts");

  CHECK(last_body("PATCH", "/guilds/100") == object({{"features", list({"INVITES_DISABLED"})}}));
}

TEST_CASE_FIXTURE(Owner, "safety: the two-factor switch tells when the service wants a code") {
  constexpr const char* SWITCH = "Require 2FA for moderator actions";
  open("MODERATION");
  server.fault("/guilds/100/mfa", {.status = 403, .code = 60003});
  click(SWITCH);
  CHECK(ana.shows("Discord wants your two-factor code"));
  CHECK(ana.screen.find(SWITCH)->value == "off");

  // The fault was used up by the first request, so the same click succeeds now.
  click(SWITCH);
  CHECK(kitchen()["mfa_level"] == 1);
  CHECK(ana.screen.find(SWITCH)->value == "on");
}

}
