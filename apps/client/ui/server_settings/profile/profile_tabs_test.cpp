/*
 * Drives the server settings tabs as a server's owner would, by clicking and typing against a
 * simulated service. Most checks compare the exact body of the last PATCH, which shows both what
 * was sent and that nothing else was. Others look at the service's own record or at the words on
 * the screen. Values set straight on the service's record stand for changes made by somebody else.
 */
#include <doctest/doctest.h>

#include "base/carried.h"
#include "discord/testing/edits.h"
#include "store/guilds.h"
#include "testing/clicks.h"
#include "testing/server_settings.h"

extern "C" const base::CarriedFile carried_logo_png;

namespace {

using namespace discord::testing;
using toolkit::Key;

// Each test starts with the profile tab open; `open` leads to another one.
struct Owner : testing::ServerSettingsTab {
  Owner() : ServerSettingsTab("PROFILE") {}

  void open(const char* tab) {
    ana.app.later(app::wishes::OpenServerSettings{KITCHEN, tab});
    server.settle();
  }
  // Later requests overwrite earlier ones, and other methods are skipped. The result is empty if
  // no PATCH was sent, which tests use to show that nothing left the client.
  std::string last_patch(std::string_view path) {
    std::string body;
    for (const Seen& request : server.seen(path))
      if (request.method == "PATCH") body = request.body;
    return body;
  }
  // Reads the service's record, not the client's store, so it shows what has really been saved.
  const json::Value& kitchen(std::string_view field) { return server.guild(KITCHEN).record[field]; }
};

TEST_CASE_FIXTURE(Owner, "server profile: a save sends what changed, trimmed, and is written into the audit log") {
  ana.click("SERVER NAME");
  retype(" Pantry ");
  // With an unsaved name the other tab must not open, so the description is still there.
  ana.click("Engagement");
  REQUIRE(ana.shows("SERVER DESCRIPTION"));

  ana.click("Save Changes");

  CHECK(last_patch("/guilds/100") == R"({"name":"Pantry"})");
  CHECK(ana.shows("PANTRY"));
  CHECK_FALSE(ana.shows("Save Changes"));
  CHECK(kept(AUDIT_LOG).back()["changes"].items()[0]["new_value"].text() == "Pantry");
}

TEST_CASE_FIXTURE(Owner, "server profile: a name that is too short or refused stays to be mended") {
  ana.click("SERVER NAME");
  // Trimmed, this is one character but two bytes in UTF-8, so it is only refused if characters are
  // counted.
  retype(" é ");
  ana.click("Save Changes");
  CHECK(ana.shows("Server names must be between 2 and 100 characters long."));
  CHECK(last_patch("/guilds/100").empty());

  ana.click("SERVER NAME");
  retype("Larder");
  // The fault is met by the first save alone; the second goes through without the name being typed
  // again, so the draft has survived the refusal.
  server.fault("/guilds/100", {.status = 403, .code = 50013});
  ana.click("Save Changes");
  CHECK(ana.shows("Couldn't save the server settings"));

  ana.click("Save Changes");
  CHECK(kitchen("name").text() == "Larder");
}

TEST_CASE_FIXTURE(Owner, "server profile: an icon waits for the save, and so does its removal") {
  offer_files({{"picture.png", "no picture"}});
  ana.click("Upload Image");
  CHECK(ana.shows("That file isn't an image"));
  // The link is drawn only for a draft with an icon, so the bad file hasn't reached the draft.
  CHECK_FALSE(ana.screen.find("Remove"));

  offer_files({{"picture.png", carried_logo_png.text()}});
  ana.click("Upload Image");
  // Uploading changes the draft only.
  CHECK(kitchen("icon").is_null());
  ana.click("Save Changes");
  CHECK(last_patch("/guilds/100").starts_with(R"({"icon":"data:image/png;base64,)"));
  CHECK(store::guild(ana.app.store(), KITCHEN)->icon == kitchen("icon").text());
  // The tab asks for the service's copy at size 256. No such request means that the preview is
  // still shown after the save.
  for (const std::string& address : ana.screen.image_requests()) CHECK_FALSE(address.contains("size=256"));

  ana.click("Remove");
  ana.click("Save Changes");
  CHECK(last_patch("/guilds/100") == R"({"icon":null})");
}

TEST_CASE_FIXTURE(Owner, "engagement: a switch changes its own bit alone, and unusual values are shown and kept") {
  // Bits 0, 4 and 5 are set, which is 49.
  server.guild(KITCHEN).record.set("system_channel_flags", 0b110001);
  // 150 seconds are two and a half minutes. The tab shows them as 2, and the saved body must not
  // contain the timeout, as nobody touched it.
  server.guild(KITCHEN).record.set("afk_timeout", 150);
  open("ENGAGEMENT");
  CHECK(ana.screen.find("2 minutes"));

  server.guild(KITCHEN).record.set("system_channel_flags", 0b110011);  // another user has changed a switch
  ana.click("Send a random welcome message when someone joins this server.");
  ana.click("Prompt members to reply to welcome messages with a sticker.");
  scroll_and_click(ana, "Only @mentions");
  scroll_and_click(ana, "No Inactive Channel");
  click_last(ana, "Lounge");
  ana.click("Save Changes");

  // The other user's value is 51. The welcome switch clears bit 0 and the sticker switch sets bit
  // 3: 51 - 1 + 8 = 58, so bit 1 is kept.
  CHECK(last_patch("/guilds/100") ==
        R"({"afk_channel_id":"121","default_message_notifications":1,"system_channel_flags":58})");
}

TEST_CASE_FIXTURE(Owner, "engagement: the widget is saved at once, and a refusal takes the change back") {
  open("ENGAGEMENT");
  scroll_and_click(ana, "Enable Server Widget");
  CHECK(last_patch("/guilds/100/widget") == R"({"enabled":true})");
  CHECK(ana.shows("/api/guilds/100/widget.json"));
  CHECK_FALSE(ana.shows("Save Changes"));

  server.fault("/guilds/100/widget", {.status = 403, .code = 50013});
  scroll_and_click(ana, "Enable Server Widget");

  CHECK(ana.shows("Couldn't save the widget settings"));
  // The refused click would have turned the widget off. Its channel setting is still there, so the
  // switch is on again.
  CHECK(ana.shows("INVITE CHANNEL"));
}

TEST_CASE_FIXTURE(Owner, "boost perks: a picture is saved at once and leaves the unsaved switch alone") {
  open("BOOST_PERKS");
  ana.click("Show Boost progress bar");
  offer_files({{"picture.png", carried_logo_png.text()}});
  ana.click("Upload Image");
  CHECK_FALSE(kitchen("splash").is_null());
  CHECK(kitchen("banner").is_null());

  ana.click("Unlock with Boosting");
  ana.click("Save Changes");
  // The picture was sent by itself, so this save holds nothing but the switch.
  CHECK(last_patch("/guilds/100") == R"({"premium_progress_bar_enabled":true})");

  ana.click("Remove");
  CHECK(last_patch("/guilds/100") == R"({"splash":null})");

  ana.click("Unlock with Boosting");
  CHECK(ana.shows("Additional Perks"));
  CHECK_FALSE(ana.shows("Show Boost progress bar"));
}

TEST_CASE_FIXTURE(Owner, "boost perks: an invite link that is taken is told, and stays in the field") {
  // Another server already has this link, so the service refuses it below.
  server.guild(WORKSHOP).record.set("vanity_url_code", "tools");
  open("BOOST_PERKS");
  CHECK(ana.shows("discord.gg/kitchen-table has been used 12 times."));
  ana.click("kitchen-table");
  retype(" tools");
  ana.key(Key::Enter);
  CHECK(ana.shows("Couldn't save the invite link"));

  // The field still holds the refused text with its leading space, and the link saved from it has
  // none.
  ana.click(" tools");
  ana.key(Key::End);
  ana.type("2");
  ana.click("Save");

  CHECK(ana.shows("discord.gg/tools2 has been used 0 times."));
}

TEST_CASE_FIXTURE(Owner, "insights: a community's menu leads there, and every visit counts anew") {
  ana.key(Key::Escape);
  click_last(ana, "Kitchen Table");
  // The server isn't a community yet, so its menu doesn't offer the tab.
  CHECK_FALSE(ana.shows("Server Insights"));
  Guild& guild = server.guild(KITCHEN);
  guild.record = merged(guild.record, json::object({{"features", json::list({"COMMUNITY", "PARTNERED"})},
                                                    {"premium_subscription_count", 1234},
                                                    {"premium_tier", 3}}));
  tell_guild_changed(server.world, guild);
  server.settle();
  ana.click("Server Insights");
  CHECK(ana.shows("1,234 (Level 3)"));
  CHECK(ana.shows("Partner program stats are there too."));

  // The client isn't told of this change, so 15 can only appear if the second visit loads the
  // counts again.
  guild.record.set("premium_subscription_count", 15);
  scroll_and_click(ana, "Engagement");
  scroll_and_click(ana, "Server Insights");

  CHECK(ana.shows("15 (Level 3)"));
}

}
