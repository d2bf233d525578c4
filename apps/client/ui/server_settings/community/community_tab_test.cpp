/*
 * Walks a simulated user through the Community page against a test server and compares the
 * requests and the guild record with what was clicked. One case enables Community through the
 * dialog, the other edits the settings and disables it.
 */
#include <doctest/doctest.h>

#include "discord/testing/edits.h"
#include "testing/server_settings.h"

namespace {

using namespace discord::testing;
using json::list, json::object;
using Owner = ::testing::ServerSettingsTab;

TEST_CASE_FIXTURE(Owner, "community: three steps enable it, and a refusal keeps the answers") {
  kitchen().set("features", list());
  // Already set before the setup, which has to send this level unchanged.
  kitchen().set("verification_level", 3);
  // The role with the guild's own id is the one that every member has. Setup must clear the 4 and
  // keep the other bits, even one as high as 60.
  change_role(server.world, server.guild(KITCHEN), KITCHEN,
              object({{"permissions", std::to_string(1024 | 4 | 1ull << 60)}}));
  open("COMMUNITY");
  pick("Enable Community");
  pick("Next");
  CHECK(ana.shows("STEP 1 OF 3"));
  pick("Scan media content from all members");
  pick("Next");
  pick("Select a channel");
  pick("pantry");
  pick("Select a channel");
  pick("Create one for me");
  pick("Next");
  // A step back and forth must not lose the answers.
  pick("Back");
  pick("Next");
  pick("I agree and understand");
  // Hits the first attempt only. The second click must succeed from the answers still in the
  // dialog.
  server.fault("/guilds/100", {.status = 403, .code = 50013});
  pick("Finish Setup");
  CHECK(ana.shows("Couldn't save the server settings"));

  pick("Finish Setup");

  // "1" is sent for the channel that is to be created; the one that was picked goes by its id.
  CHECK(last_body("PATCH", "/guilds/100") == object({{"features", list({"COMMUNITY"})},
                                                     {"rules_channel_id", "1"},
                                                     {"public_updates_channel_id", PANTRY},
                                                     {"verification_level", 3},
                                                     {"explicit_content_filter", 2},
                                                     {"default_message_notifications", 1}}));
  CHECK(server.guild(KITCHEN).roles.at(KITCHEN)["permissions"] == std::to_string(1024 | 1ull << 60));
  CHECK_FALSE(place_of("Finish Setup"));
  CHECK(ana.screen.find("rules"));
}

TEST_CASE_FIXTURE(Owner, "community: language and description are saved, and disabling keeps the other features") {
  kitchen().set("features", list({"COMMUNITY", "NEWS", "DISCOVERABLE"}));
  open("COMMUNITY");
  click("English, US");
  pick("German");
  CHECK(kitchen()["preferred_locale"] == "de");

  click("Server Description");
  ana.type(" Soup ");
  click("Save Changes");
  // Just the field that changed is sent, without the typed blanks.
  CHECK(last_body("PATCH", "/guilds/100") == object({{"description", "Soup"}}));
  CHECK_FALSE(ana.shows("Save Changes"));
  // The save has released the typed text, so the field follows this change from elsewhere.
  server.ask("ana", "PATCH", "/guilds/100", object({{"description", "Stew"}}));
  CHECK(ana.shows("Stew"));

  click("Disable Community");
  // Answers the question that the first click opened.
  pick("Disable Community");
  CHECK(kitchen()["features"] == list({"NEWS"}));
}

}
