/*
 * Checks the rules for stream quality, then plays the share dialog as a user would. The first test
 * calls quality_refusal directly with a table of cases. The others stage a call with enter(), put
 * a dialog into the client's state, press widgets by their captions, and read from the Streams
 * state whether a stream of one's own began. The last one uses the same stage for the camera
 * preview, which has to close without turning the camera on.
 */
#include <doctest/doctest.h>

#include "calls/golive/share_sources.h"
#include "ui/call/share_picker.h"
#include "ui/call/staged_call_test.h"

namespace ui::call {

TEST_CASE("share picker: quality depends on Nitro and on the server's boosts") {
  // Each row is one question to quality_refusal, with a part of the expected reason. For example,
  // rights {0, 1} at 1080 and 15 FPS must be refused with a text about 720p. The premium types
  // don't rise in rank with their number: type 3 is refused 1080 at 30 FPS without boosts.
  const struct {
    StreamRights rights;
    uint32_t height, rate;
    const char* refusal;
  } CASES[] = {{{0, 0}, 720, 30, ""},      {{0, 0}, 720, 60, "60 FPS"}, {{0, 1}, 720, 60, ""},
               {{0, 1}, 1080, 15, "720p"}, {{0, 2}, 1440, 60, ""},      {{1, 0}, 1440, 60, ""},
               {{1, 3}, 0, 30, "Source"},  {{2, 0}, 0, 60, ""},         {{3, 0}, 1080, 30, "720p"}};
  for (const auto& expected : CASES) {
    const char* refusal = quality_refusal(expected.rights, expected.height, expected.rate);
    // The distance from the first row is the row's index, so a failure tells which case it was.
    CAPTURE(&expected - CASES);
    // A row with no text expects null. Otherwise a part of the reason is enough, so its wording
    // may change around that part.
    CHECK((*expected.refusal ? refusal && std::string_view(refusal).contains(expected.refusal) : !refusal));
  }
}

TEST_CASE_FIXTURE(StagedCall, "share picker: what is chosen goes live, and a refused quality says why") {
  enter();
  golive::GoLiveDialog& dialog = ana.app.state<golive::SharePicker>().dialog.emplace();
  // An error in place of the list: the dialog must show its message, and "Go Live" must start
  // nothing.
  dialog.sources = std::unexpected(base::Error{"no display"});
  CHECK(ana.shows("Screen sharing isn't available: no display"));
  ana.click("Go Live");
  REQUIRE(!streams().own);

  // Both sources are windows, so the tab that is open at first has nothing to show until
  // "Applications" is clicked.
  dialog.sources = std::vector<voice::ShareSource>{
      {"window:1", "Recipes", true}, {"window:2", "A very long title of a window that does not fit", true}};
  golive::upload_frame_texture(ana.app.ctx(), dialog.thumbnails["window:1"], "thumbnail", ramp_picture(320, 240, 99));
  CHECK(ana.shows("Nothing to share here."));
  ana.click("Applications");
  ana.click("Recipes");
  ana.click("60 FPS");
  // A refused rate explains itself and leaves the earlier choice of 30 in place.
  CHECK(ana.shows("Streaming at 60 FPS needs Nitro, or a server boosted to Level 1."));
  CHECK(dialog.frames_per_second == 30);
  picture("share-picker");
  ana.click("15 FPS");
  ana.click("Share audio");
  ana.click("Go Live");

  REQUIRE(streams().own);
  CHECK(streams().own->choice.source.id == "window:1");
  CHECK(streams().own->choice.frames_per_second == 15);
  // One click on "Share audio" has turned the sound off, so it is on by default.
  CHECK(!streams().own->choice.with_audio);
  ana.click("Stop Streaming");
  CHECK(!streams().own);
}

TEST_CASE_FIXTURE(StagedCall, "share picker: nothing is shared that isn't marked on the screen") {
  const voice::ShareSource SCREEN{"display:1", "The whole screen", false}, NOTES{"window:1", "Notes", true},
      MAPS{"window:2", "Maps", true};
  enter();
  // Three lists, three selections and two tabs make 18 rounds, among them selections that the list
  // lacks or that belong to the other tab.
  for (const auto& sources : {std::vector{SCREEN, NOTES, MAPS}, {NOTES, MAPS}, {SCREEN}})
    for (const auto& selected : {SCREEN, NOTES, MAPS})
      for (const char* tab : {"Screens", "Applications"}) {
        CAPTURE(sources.size());
        CAPTURE(selected.name);
        INFO(std::string(tab));
        ana.app.state<golive::SharePicker>().dialog = {.sources = sources, .selected = selected.id};
        ana.click(tab);
        const toolkit::WidgetNode* const entry = ana.screen.find(selected.name);
        // The expectation is read from the screen before "Go Live" is pressed, so the test
        // compares what the user sees with what is sent.
        const bool is_marked = entry && entry->value == "on";
        ana.click("Go Live");
        CHECK(streams().own.has_value() == is_marked);
        if (is_marked) CHECK(streams().own->choice.source.id == selected.id);
        // Ends the stream of this round; otherwise the next one would find it still there.
        golive::stop_all_streams(ana.app);
      }
}

TEST_CASE_FIXTURE(StagedCall, "share picker: a screen reader may press a tab and \"Go Live\" in one frame") {
  enter();
  const voice::ShareSource SCREEN{"display:1", "The whole screen", false};
  ana.app.state<golive::SharePicker>().dialog = {.sources = std::vector{SCREEN}, .selected = SCREEN.id};
  // Lays out the dialog once, so that both widgets have ids to activate. Both events then wait for
  // the next frame, where the button has to respect the tab pressed just before it.
  ana.frame();
  for (const char* label : {"Applications", "Go Live"})
    ana.screen.event(toolkit::event::Activate{ana.screen.find(label)->id});
  ana.frame();
  CHECK(ana.shows("Nothing to share here."));
  CHECK(!streams().own);
}

TEST_CASE_FIXTURE(StagedCall, "camera preview: leaving the dialog sends nothing") {
  enter();
  ana.app.state<camera::Camera>().preview_open = true;
  CHECK(ana.shows("Starting your camera…"));
  picture("camera-preview");
  // The test case runs anew for each subcase, so each way out starts with an open preview.
  SUBCASE("with Escape") {
    ana.key(Key::Escape);
  }
  SUBCASE("forgotten for minutes") {
    ana.screen.advance(301);
    server.settle();
  }
  CHECK(!ana.app.state<camera::Camera>().preview_open);
  CHECK(!camera::is_on(ana.app));
}

}
