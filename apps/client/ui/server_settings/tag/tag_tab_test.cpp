/*
 * Drives the tag tab of a server's settings by clicks and typing, then checks the screen, the
 * store or the JSON of the last PATCH to the guild's profile. Bodies are compared as exact text,
 * so an expectation also proves that fields nobody edited are left out.
 */
#include <doctest/doctest.h>

#include "store/store.h"
#include "testing/clicks.h"
#include "testing/server_settings.h"
#include "text/i18n.h"

namespace {

using namespace discord::testing;

struct TagTab : testing::ServerSettingsTab {
  TagTab() : ServerSettingsTab("TAG") {}

  std::string save() {
    ana.click("Save Changes");
    return to_text(last_body("PATCH", "/guilds/100/profile"));
  }
};

TEST_CASE_FIXTURE(TagTab, "server tag: name, badge and colours are saved together and reach the members") {
  testing::SignedIn ben{server, "ben"};
  CHECK_FALSE(ana.shows("Learn more"));
  // Five letters go in, but the body below carries "STEW": the input keeps four.
  retype("STEWS");
  CHECK(ana.shows("Learn more"));
  scroll_and_click(ana, "COMPASS");
  scroll_and_click(ana, "#32a070");

  // Only the first colour was clicked. The second is sent too, so choosing from the list sets
  // both.
  CHECK(save() == R"({"badge":9,"badge_color_primary":"#32a070","badge_color_secondary":"#57b59e","tag":"STEW"})");

  CHECK_FALSE(ana.shows("Save Changes"));
  // A second client sees the tag only if the save went through the server and back out to other
  // members.
  click_last(ben, "Kitchen Table");
  CHECK(ben.shows("STEW"));
}

TEST_CASE_FIXTURE(TagTab, "server tag: switched off, nothing below reacts and the save removes it") {
  ana.click("Enable Server Tag");
  scroll_and_click(ana, "HEART");

  // The click on HEART must leave no "badge" key here.
  CHECK(save() == R"({"tag":null})");
  CHECK_FALSE(ana.shows("Adopt Tag"));
}

TEST_CASE_FIXTURE(TagTab, "server tag: a colour can be typed, the second one only for a badge that has it") {
  scroll_and_click(ana, i18n::translate("Custom Colours"));
  CHECK(ana.shows("Accent"));
  ana.click("#ff7fc0");
  // Typed in capitals, sent in lower case. The edit also survives the change to MOON, which has no
  // Accent field.
  retype("#00000A");
  scroll_and_click(ana, "MOON");
  scroll_and_click(ana, i18n::translate("Custom Colours"));
  REQUIRE(ana.shows("Primary"));
  CHECK_FALSE(ana.shows("Accent"));

  CHECK(save() == R"({"badge":4,"badge_color_secondary":"#00000a"})");
}

TEST_CASE_FIXTURE(TagTab, "server tag: only the badges of an unlocked pack can be chosen") {
  server.ask("ana", "PATCH", "/guilds/100",
             json::object({{"features", json::list({"GUILD_TAGS", "GUILD_TAGS_BADGE_PACK_PLANT"})}}));
  server.settle();
  scroll_and_click(ana, "MAPLE");
  CHECK_FALSE(ana.screen.find("BEE"));
  scroll_and_click(ana, "Show all badges");
  // BEE is clicked last, yet the earlier choice of MAPLE must stand.
  scroll_and_click(ana, "BEE");

  CHECK(save() == R"({"badge":34})");
}

TEST_CASE_FIXTURE(TagTab, "server tag: too many saves are told in plain words, and the edits stay") {
  scroll_and_click(ana, "HEART");
  // The refusal is a plain 400 with this message, and the tab must answer with its own sentence.
  server.fault("/guilds/100/profile", {.status = 400, .message = "You are being rate limited."});
  save();

  CHECK(ana.shows("Too many server tag updates. Please try again later."));
  CHECK(ana.shows("Save Changes"));
}

TEST_CASE_FIXTURE(TagTab, "server tag: adopting takes the saved tag, not the edited one") {
  // Left unsaved on purpose: the adopted text must still be "YUM".
  retype("NEW");
  ana.click("Adopt Tag");

  CHECK(guild_tag(*ana.app.store()->me)->text == "YUM");
  CHECK(ana.shows("You're currently using this Server Tag."));
}

TEST_CASE_FIXTURE(TagTab, "server tag: a server without the perk shows how to get it") {
  ana.app.later(app::wishes::OpenServerSettings{WORKSHOP, "TAG"});

  CHECK(ana.shows("Server Tags are a Boost perk."));
  CHECK_FALSE(ana.shows("Enable Server Tag"));
}

}
