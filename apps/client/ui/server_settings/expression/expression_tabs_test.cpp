/*
 * Drives the emoji, sticker and soundboard pages through a signed-in client against a test server.
 * A fixture opens the page, `ana` clicks and types, and the checks then look both at what the
 * window shows and at what the server has kept or logged. Changes by others go straight to the
 * server with `server.ask`, so the client has to learn of them by itself. Failures are set up
 * before the click that runs into them.
 */
#include <doctest/doctest.h>

#include "discord/testing/edits.h"
#include "store/guilds.h"
#include "testing/server_settings.h"

namespace {

using namespace discord::testing;
using toolkit::Key;

// Starts with the PNG signature and has no image data after it. The uploads here accept that, so
// the tests need no real picture.
constexpr std::string_view PNG = "\x89PNG\r\n\x1A\n and so on";

// The fixtures differ in the page that is open when the test body starts.
struct EmojiTab : testing::ServerSettingsTab {
  EmojiTab() : ServerSettingsTab("EMOJI") {}
};
struct StickersTab : testing::ServerSettingsTab {
  StickersTab() : ServerSettingsTab("STICKERS") {}
};
struct SoundboardTab : testing::ServerSettingsTab {
  SoundboardTab() : ServerSettingsTab("SOUNDBOARD") {}
};

TEST_CASE_FIXTURE(EmojiTab, "emoji: of several files those that are pictures are uploaded, under the file's name") {
  // The first file has the right extension but the wrong content, so the refusal must come from
  // the bytes. It must not stop the second file.
  offer_files({{"notes.png", "no picture"}, {"hot pot!.png", PNG}});

  ana.click("Upload Emoji");

  CHECK(ana.shows("notes.png: That file isn't an image"));
  // The space and the exclamation mark of "hot pot!" each become an underscore.
  CHECK(ana.shows(":hot_pot_:"));
  // Level 0 has 50 slots; two emoji were there and one was added, which leaves 47.
  CHECK(ana.shows("Emoji — 47 slots available"));
  CHECK(store::guild(ana.app.store(), KITCHEN)->emojis.size() == 3);
  CHECK(last_audit_action() == 60);
}

TEST_CASE_FIXTURE(EmojiTab, "emoji: Enter and a click elsewhere rename, Escape only ends the editing") {
  ana.click(":teapot:");
  // Typed names drop the characters that an emoji name can't have, whereas names made from files
  // get underscores for them.
  retype("tea-cup!");
  ana.key(Key::Enter);
  CHECK(ana.shows(":teacup:"));
  CHECK(last_audit_action() == 61);

  ana.click(":teacup:");
  retype("mug");
  // This click does two things: it sends "mug" for the first row and opens the second row for
  // editing.
  ana.click(":crumbs:");
  retype("dust");
  ana.key(Key::Escape);

  CHECK(ana.shows(":mug:"));
  CHECK(still_shows(":crumbs:"));
}

TEST_CASE_FIXTURE(EmojiTab, "emoji: a refused name is there again when the field is opened again") {
  // The fault hits one request. The second Enter below therefore succeeds, and it sends "samovar"
  // without anything being typed again.
  server.fault("/guilds/100/emojis", {.status = 403, .code = 50013, .method = "PATCH"});
  ana.click(":teapot:");
  retype("samovar");
  ana.key(Key::Enter);
  REQUIRE(ana.shows(":teapot:"));
  ana.click(":teapot:");
  ana.key(Key::Enter);
  CHECK(ana.shows(":samovar:"));
}

TEST_CASE_FIXTURE(EmojiTab, "emoji: who renames one that somebody else deletes is told so") {
  ana.click(":teapot:");
  retype("samovar");
  // Enter isn't pressed here. The row goes away while its field still holds a new name, and that
  // loss must be reported.
  server.ask("ana", "DELETE", "/guilds/100/emojis/" + std::string(kept("emojis").front()["id"].text()));
  CHECK(ana.shows("Couldn't rename the emoji"));
}

TEST_CASE_FIXTURE(EmojiTab, "emoji: after renaming, the keyboard goes on from that row") {
  ana.click(":crumbs:");
  retype("dust");
  ana.key(Key::Enter);
  // Tab must lead from the renamed row to its own delete button. If the focus were lost with the
  // field, Enter would not open the question about this emoji.
  ana.key(Key::Tab);
  ana.key(Key::Enter);

  CHECK(ana.shows("Delete :dust:"));
}

TEST_CASE_FIXTURE(EmojiTab, "emoji: the question about deleting closes with the window") {
  ana.click("teapot: Delete");
  // Deleting the guild takes its settings away, and a question left open would ask about an emoji
  // that is gone.
  server.ask("ana", "DELETE", "/guilds/100");

  CHECK_FALSE(still_shows("Delete :teapot:"));
}

TEST_CASE_FIXTURE(EmojiTab, "emoji: deleting asks first") {
  ana.click("teapot: Delete");
  REQUIRE(ana.shows("Delete :teapot:"));
  // Enter answers the question with yes.
  ana.key(Key::Enter);

  CHECK_FALSE(still_shows(":teapot:"));
  CHECK(last_audit_action() == 62);
}

TEST_CASE_FIXTURE(EmojiTab, "emoji: coming back shows what others have deleted meanwhile") {
  REQUIRE(ana.shows(":teapot:"));
  // The deletion has to happen while another page shows, so that coming back is what brings the
  // list up to date.
  ana.click("Stickers");
  server.ask("ana", "DELETE", "/guilds/100/emojis/" + std::string(kept("emojis").front()["id"].text()));
  ana.click("Emoji");
  CHECK_FALSE(still_shows(":teapot:"));
}

TEST_CASE_FIXTURE(EmojiTab, "emoji: who may only create manages only their own") {
  // The shift needs a 64-bit operand, as 43 is beyond the width of an int.
  const std::string bits = std::to_string(uint64_t{1} << 43);
  change_role(server.world, server.guild(KITCHEN), COOKS, json::object({{"permissions", bits}}));
  server.ask("dan", "POST", "/guilds/100/emojis",
             json::object({{"name", "pan"}, {"image", "data:image/png;base64,cGFu"}}));
  testing::SignedIn dan{server, "dan"};
  dan.app.later(app::wishes::OpenServerSettings{KITCHEN, "EMOJI"});

  // Waiting for the row first makes the next check meaningful: without it, the button could be
  // missing because the list isn't drawn yet.
  REQUIRE(dan.shows(":teapot:"));
  CHECK_FALSE(dan.screen.find("teapot: Delete"));
  dan.click("pan: Delete");
  dan.key(Key::Enter);
  // Two emoji were there and "pan" made three, so two means that dan could delete his own.
  CHECK(kept("emojis").size() == 2);
}

TEST_CASE_FIXTURE(StickersTab, "stickers: a refused upload keeps the dialog, and the second try adds the sticker") {
  offer_files({{"Big Smile.png", PNG}});
  ana.click("Upload Sticker");
  ana.click("Browse");
  ana.click("An emoji, like 🔥 or :fire:");
  ana.type("🔥");
  // Only the first POST is refused. The second click sends the same form, so name, emoji and file
  // must have survived the error.
  server.fault("/guilds/100/stickers", {.status = 400, .method = "POST"});

  ana.click("Upload");
  CHECK(ana.shows("Couldn't upload the sticker"));
  ana.click("Upload");

  CHECK_FALSE(still_shows("Sticker Name*"));
  CHECK(ana.shows("2 of 5 slots available"));
  CHECK(kept("stickers").back()["name"].text() == "Big Smile");
  // The sign is sent as its shortcode.
  CHECK(kept("stickers").back()["tags"].text() == "fire");
  CHECK(last_audit_action() == 90);
}

// Uses the plain fixture because the guild must be changed before the page opens.
TEST_CASE_FIXTURE(testing::ServerSettingsTab,
                  "stickers: a server with more slots than its level brings can fill them") {
  kitchen().set("features", json::list({"MORE_STICKERS"}));
  // Six more on top of the two that exist make eight, above the five of level 0. Without the
  // feature the upload button would be disabled and no dialog would open.
  for (const char* name : {"a", "b", "c", "d", "e", "f"})
    kept("stickers")
        .push_back(
            json::object({{"id", new_id()}, {"name", name}, {"tags", "pie"}, {"format_type", 1}, {"available", true}}));
  tell_guild_changed(server.world, server.guild(KITCHEN));
  open("STICKERS");
  click("Upload Sticker");
  CHECK(ana.shows("Sticker Name"));
}

TEST_CASE_FIXTURE(StickersTab, "stickers: one whose answer is lost isn't made a second time") {
  const size_t before = kept("stickers").size();
  offer_files({{"pan.png", PNG}});
  ana.click("Upload Sticker");
  ana.click("Browse");
  ana.click("An emoji, like 🔥 or :fire:");
  ana.type("🔥");
  // `std::exchange` returns the old value, so the first upload is carried out but its answer is
  // lost, and later ones go through. Other requests don't use up the loss, because `is_upload` is
  // tested first.
  server.weather = [is_lost = false](const discord::testing::Seen& request) mutable {
    const bool is_upload = request.method == "POST" && request.path.ends_with("/stickers");
    return is_upload && !std::exchange(is_lost, true) ? discord::testing::Fate::LostAnswer
                                                      : discord::testing::Fate::Fine;
  };
  ana.click("Upload");
  // Sending the upload again blindly would make this `before + 2`.
  CHECK(kept("stickers").size() == before + 1);
  CHECK_FALSE(still_shows("Sticker Name*"));
  CHECK(still_shows("pan"));
}

TEST_CASE_FIXTURE(StickersTab, "stickers: an edit keeps the tags that the dialog doesn't show") {
  ana.click("Fresh Loaf");
  ana.click("Description");
  ana.type(" Still warm ");
  ana.key(Key::Enter);

  CHECK(kept("stickers").front()["description"].text() == "Still warm");
  // The form shows just "bread", so saving it as it stands would lose "yum".
  CHECK(kept("stickers").front()["tags"].text() == "bread,yum");
  CHECK_FALSE(still_shows("Edit Sticker"));
}

TEST_CASE_FIXTURE(StickersTab, "stickers: the editor starts in the name") {
  ana.click("Fresh Loaf");
  // Types without clicking a field first, which works only if the name has the focus.
  retype("Old Loaf");
  ana.key(Key::Enter);

  CHECK(kept("stickers").front()["name"].text() == "Old Loaf");
}

TEST_CASE_FIXTURE(StickersTab, "stickers: the cross deletes, and opens no editor") {
  // The cross lies in a row that opens the editor when clicked, so its click must not reach the
  // row as well.
  ana.click("Too Hot: Delete");
  ana.key(Key::Enter);

  CHECK_FALSE(still_shows("Too Hot"));
  CHECK_FALSE(still_shows("Edit Sticker"));
  CHECK(last_audit_action() == 92);
}

TEST_CASE_FIXTURE(SoundboardTab, "soundboard: a sound is uploaded, edited and deleted") {
  offer_files({{"Timer.ogg", "OggS"}});
  ana.click("Upload Sound");
  ana.click("Browse");
  // The name needs no typing: it comes from the file, "Timer.ogg" giving "Timer".
  ana.click("Upload");
  CHECK(last_audit_action() == 130);

  ana.click("Timer: Edit");
  ana.click("Related Emoji");
  ana.type(":teapot:");
  ana.click("Save");
  CHECK(kept("soundboard_sounds").back()["emoji_id"] == kept("emojis").front()["id"]);
  // The volume wasn't touched, so the request must leave it out.
  CHECK_FALSE(json::parse(server.seen("/guilds/100/soundboard-sounds/").back().body)->has("volume"));
  CHECK(last_audit_action() == 131);

  ana.click("Timer: Delete");
  ana.key(Key::Enter);
  CHECK(ana.shows("6 of 8 slots available"));
  CHECK(last_audit_action() == 132);
}

TEST_CASE_FIXTURE(SoundboardTab, "soundboard: coming back loads anew, and without a free slot nothing is uploaded") {
  ana.click("Stickers");
  // Nine sounds are one more than level 0 allows, which also checks that the free slots stop at 0
  // instead of wrapping around.
  kept("soundboard_sounds").resize(9, kept("soundboard_sounds").front());
  // The copies share the id of the first sound until each gets its own.
  for (json::Value& sound : kept("soundboard_sounds")) sound.set("sound_id", new_id());
  ana.click("Soundboard");

  CHECK(ana.shows("0 of 8 slots available"));
  ana.click("Upload Sound");
  CHECK_FALSE(still_shows("Sound Name*"));
}

}
