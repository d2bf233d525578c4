/*
 * Drives the voice page as a user would, by clicks and keys, for one account on a test server. The
 * checks look at what is painted, at the saved preferences and at the voice controls, so they
 * cover the way from a row to its effect. Each case gets a fixture of its own, which loads the
 * preferences, opens the page and removes the saved files at the end.
 */
#include <cstdlib>

#include <doctest/doctest.h>

#include "app/sounds.h"
#include "base/files.h"
#include "calls/preferences.h"
#include "local/prefs/voice.h"
#include "platform/capture/testing/x11_desktop.h"
#include "testing/clicks.h"
#include "ui/settings/voice/microphone_row.h"
#include "ui/settings/window.h"
#include "voice/call/controls.h"

namespace {

struct VoicePage {
  // The order counts: the account needs the server, and the reference below needs the account's
  // app. Members are built from top to bottom and destroyed in reverse.
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  prefs::VoicePrefs& voice = ana.app.state<prefs::VoicePrefs>();
  // The process id keeps test runs at the same time out of each other's files.
  const files::Path file = std::filesystem::temp_directory_path() / fmt::format("talverno-page-{}", getpid());

  VoicePage() {
    prefs::load_voice(ana.app, file);
    ui::settings::open(ana.app, "VOICE");
    server.settle();
  }
  ~VoicePage() { files::remove_tree(file); }

  // Settles after the click, so that a case finds the section drawn. With PICTURES set to a
  // folder, a picture of each visited section is saved there.
  void go_to(const char* section) {
    ana.click(section);
    ana.screen.advance(1);
    server.settle();
    if (const char* folder = std::getenv("PICTURES")) ana.save_picture(std::string(folder) + "/" + section + ".png");
  }
};

}

TEST_CASE_FIXTURE(VoicePage, "a device that is gone stays chosen, and says so") {
  voice.input_device = "pulse:gone";
  voice.input_name = "Headset";
  CHECK(server.until([&] { return ana.screen.painted("Headset (disconnected)"); }));
  go_to("Voice");
}

TEST_CASE_FIXTURE(VoicePage, "a volume is there at the next start") {
  go_to("Voice");
  testing::click_last(ana, "Input Volume");  // in the middle
  // Read back from the file, since the value in memory wouldn't show that letting go of the slider
  // saved it.
  CHECK(prefs::read_voice_prefs(file).input_volume == 50);
}

TEST_CASE_FIXTURE(VoicePage, "a microphone isn't tested for longer than its user is there") {
  go_to("Voice");
  ana.click("Mic Test");
  CHECK(ana.shows("Stop Testing"));
  // No click ends the test here; the passing of time alone has to.
  ana.screen.advance(301);
  CHECK_FALSE(ana.shows("Stop Testing"));
}

TEST_CASE_FIXTURE(VoicePage, "the custom profile has switches of its own") {
  go_to("Input Profile");
  CHECK_FALSE(ana.shows("Echo cancellation"));
  ana.click("Custom");
  ana.click("Echo cancellation");
  // One switch is off and the other still on, so the switches act independently of each other.
  CHECK((voice::controls().audio().voice_isolation && !voice::controls().audio().echo_cancellation));
  ana.click("Automatic gain control");
  CHECK_FALSE(voice::controls().audio().automatic_gain_control);
}

TEST_CASE_FIXTURE(VoicePage, "the graphics card can be left out of calls") {
  go_to("Video");
  // The setting starts switched on, so the first click turns it off and the second on again.
  for (const bool is_used : {false, true}) {
    ana.click("Hardware acceleration");
    CHECK(voice::controls().hardware_video == is_used);
  }
}

TEST_CASE_FIXTURE(VoicePage, "while a shortcut is recorded, keys do nothing else, and Escape only ends it") {
  go_to("Input Mode");
  ana.click("Record Keybind");
  CHECK(ana.shows("Press a key…"));
  ana.key(toolkit::Key::Comma, {.ctrl = true});
  CHECK(ana.shows("Press a key…"));  // else this would close the settings
  ana.key(toolkit::Key::Escape);
  CHECK((ana.shows("Record Keybind") && voice.ptt_key == 0));
}

TEST_CASE_FIXTURE(VoicePage, "a recorded shortcut is kept") {
  // The recorder reads the keyboard itself and not the window's key events, so the key has to be
  // pressed on a real X11 desktop.
  const capture::testing::X11Desktop desktop({64, 64});
  go_to("Input Mode");
  ana.click("Record Keybind");
  // The recorder must see a moment with no key held before it accepts one, then the key held, then
  // its release. Each settle gives it time to read one of these steps.
  ana.settle();
  REQUIRE(std::system("xdotool keydown v") == 0);
  ana.settle();
  REQUIRE(std::system("xdotool keyup v") == 0);
  CHECK(server.until([&] { return prefs::read_voice_prefs(file).ptt_key == 'V'; }));
}

TEST_CASE_FIXTURE(VoicePage, "a single chime can be switched off") {
  go_to("Sounds");
  ana.click("User Join");
  // The "User Join" row also silences the sound of one's own joining, while other cues are still
  // heard.
  CHECK_FALSE(app::is_audible(ana.app, app::SoundCue::OwnJoin));
  CHECK(app::is_audible(ana.app, app::SoundCue::UserLeave));
}

TEST_CASE_FIXTURE(VoicePage, "resetting takes a second click") {
  voice.output_volume = 150;
  go_to("Sounds");
  ana.click("User Join");
  go_to("Troubleshooting");
  ana.click("Reset");
  // The first click only arms the button, so the volume is unchanged.
  CHECK(voice.output_volume == 150);
  ana.click("Click again to reset");
  CHECK(voice.output_volume == 100);
  // The muted cues are kept outside the voice preferences, so their reset is checked as well.
  CHECK(app::is_audible(ana.app, app::SoundCue::OwnJoin));
}

TEST_CASE("the level meter rises at once and falls by 40 dB a second") {
  using ui::settings::shown_level_db;
  CHECK(shown_level_db(-80, -10, 0.05f) == -10);
  CHECK(shown_level_db(-10, -80, 0.05f) == -12);
  // Half a second counts as 0.1, so the level falls by 4 dB and not by 20.
  CHECK(shown_level_db(-10, -80, 0.5f) == -14);
}
