#include "base/files.h"
#include "calls/caller_test.h"
#include "calls/hotkey.h"
#include "calls/preferences.h"
#include "platform/capture/testing/x11_desktop.h"
#include "platform/global_keys.h"
#include "platform/sound_server_test.h"
#include "testing/made_clock.h"
#include "voice/call/controls.h"

using namespace calls_test;

TEST_CASE("voice preferences: what is saved comes back, and a malformed file costs all of it") {
  const auto file = std::filesystem::temp_directory_path() / ("talverno-voice-" + std::to_string(getpid()));
  Caller me;
  files::replace(file, R"({"input_volume": 80, "local_mutes": [3, 9, 3], "unknown": {}})");
  prefs::load_voice(me.app, file);
  CHECK(voice::controls().audio().input_gain == doctest::Approx(0.8));
  prefs::set_device(me.app, prefs::Direction::Output, voice::AudioDevice{"pulse:a", "A"});
  const auto saved = prefs::read_voice_prefs(file);
  CHECK(saved.output_name == "A");
  CHECK(saved.local_mutes == std::vector<uint64_t>{3, 9});

  for (const char* text : {R"({"sounds": false, "input_volume": "80"})", R"({"sounds": false, "ptt_key": -1})",
                           R"({"sounds": false, "sounds": false})", R"({"sounds": false} {})"}) {
    files::replace(file, text);
    CHECK_MESSAGE(prefs::read_voice_prefs(file).sounds, std::string(text));
  }
  files::remove_tree(file);
  voice::controls().apply({});
}

TEST_CASE("voice preferences: a local mute wins over the volume, which returns after it") {
  Caller me;
  const auto gain = [&] { return me.sent<commands::SetUserVolume>().volume; };
  prefs::set_user_percent(me.app, QUILL, 50);
  prefs::set_locally_muted(me.app, QUILL, true);
  CHECK(gain() == 0);
  prefs::set_locally_muted(me.app, QUILL, false);
  CHECK(gain() == 0.5f);
  prefs::set_user_percent(me.app, QUILL, 100);
  CHECK(gain() == 1);
}

TEST_CASE("voice preferences: who is muted at one server is heard at another, where the same id is somebody else") {
  const auto file = std::filesystem::temp_directory_path() / ("talverno-people-" + std::to_string(getpid()));
  files::replace(file, R"({"local_mutes": [3]})");  // written by an older version
  prefs::VoicePrefs prefs = prefs::read_voice_prefs(file);
  const auto is_muted_at = [&](const char* server) {
    prefs::turn_to_server(prefs, server);
    return prefs::is_locally_muted(prefs, {3});
  };
  CHECK(is_muted_at("https://here.example"));
  CHECK_FALSE(is_muted_at("https://there.example"));
  prefs.user_volumes["3"] = 50;
  prefs::write_voice_prefs(file, prefs);
  prefs = prefs::read_voice_prefs(file);
  CHECK(is_muted_at("https://here.example"));
  CHECK(prefs::user_percent(prefs, {3}) == 100);
  CHECK_FALSE(is_muted_at("https://there.example"));
  CHECK(prefs::user_percent(prefs, {3}) == 50);
  files::remove_tree(file);
}

TEST_CASE("push to talk: the microphone is open while the key is held, and no longer, wherever the focus is") {
  struct Case {
    uint32_t key;
    const char *down, *up;
  };
  using voice::TransmitMode;
  const auto becomes = [](TransmitMode mode) {
    return sound_test::comes_true([=] { return voice::controls().transmit == mode; });
  };
  // On a made clock, since a busy machine notices the release late.
  const auto closes_within_a_second = [] {
    testing::MadeClock clock;
    for (int i = 0; i < 1000 && voice::controls().transmit != TransmitMode::KeyUp; ++i) {
      clock.pass(1ms);
      std::this_thread::sleep_for(10ms);
    }
    return voice::controls().transmit == TransmitMode::KeyUp;
  };
  capture::testing::X11Desktop desktop({64, 64});
  Caller me;
  me.connect();
  auto& wanted = me.app.state<prefs::VoicePrefs>();
  wanted.push_to_talk = true;

  for (const auto [key, down, up] : {Case{'V', "xdotool keydown v", "xdotool keyup v"},
                                     {163, "xdotool keydown 105", "xdotool keyup 105"},
                                     {global_keys::BACK_BUTTON, "xdotool mousedown 8", "xdotool mouseup 8"}}) {
    CAPTURE(global_keys::key_name(key));
    wanted.ptt_key = key;
    prefs::apply_voice(me.app);
    CHECK(voice::controls().transmit == TransmitMode::KeyUp);
    REQUIRE(std::system(down) == 0);
    CHECK(becomes(TransmitMode::KeyHeld));
    CHECK(global_keys::Keyboard().held_key() == key);
    REQUIRE(std::system(up) == 0);
    CHECK(closes_within_a_second());
  }

  REQUIRE(std::system("xdotool mousedown 8") == 0);
  CHECK(becomes(TransmitMode::KeyHeld));
  wanted.push_to_talk = false;
  prefs::apply_voice(me.app);
  CHECK(voice::controls().transmit == TransmitMode::VoiceActivity);
}

TEST_CASE("push to talk: a key that was chosen before the call opens the microphone in it") {
  const capture::testing::X11Desktop desktop({64, 64});
  Caller me;
  me.app.state<prefs::VoicePrefs>() = {.push_to_talk = true, .ptt_key = 'V'};
  prefs::apply_voice(me.app);
  me.connect();
  REQUIRE(std::system("xdotool keydown v") == 0);
  CHECK(sound_test::comes_true([] { return voice::controls().transmit == voice::TransmitMode::KeyHeld; }));
  leave_voice(me.app);
  CHECK(voice::controls().transmit == voice::TransmitMode::KeyUp);
  me.app.state<prefs::VoicePrefs>() = {};
  prefs::apply_voice(me.app);
}
