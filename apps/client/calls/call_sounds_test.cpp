#include "app/sounds.h"
#include "backend/commands/media.h"
#include "base/files.h"
#include "calls/caller_test.h"
#include "local/data_folders.h"
#include "local/prefs/notifications.h"
#include "local/prefs/privacy.h"
#include "local/prefs/voice.h"

using namespace calls_test;
using audio::SoundCue;

// A sound that was to be played, but whose file is gone, is downloaded again. So the test needs no loudspeaker.
TEST_CASE("call: a sound that is switched off isn't played") {
  using prefs::Notifications, prefs::StreamerMode, prefs::VoicePrefs;
  constexpr auto rings = [](Caller& me) {
    me.hear("CALL_CREATE", object({{"channel_id", WITH_PEBBLE}, {"ringing", json::list({ME})}}));
    me.frame();
  };
  constexpr auto chimes = [](Caller& me) { play_call_cue(me.app, SoundCue::StreamStarted); };
  const struct {
    const char* off;
    void (*switch_off)(App&);
    void (*happens)(Caller&);
    bool is_heard = false;
  } cases[]{
      {"nothing, as it rings", [](App&) {}, rings, true},
      {"ringing", [](App& app) { app.state<Notifications>().sound_ring = false; }, rings},
      {"the sounds of calls, as it rings", [](App& app) { app.state<VoicePrefs>().sounds = false; }, rings},
      {"all sounds, as it rings", [](App& app) { app.state<Notifications>().sounds_off = true; }, rings},
      {"nothing", [](App&) {}, chimes, true},
      {"that one", [](App& app) { app.state<Notifications>().muted_cues = {"stream_started"}; }, chimes},
      {"the sounds of calls", [](App& app) { app.state<VoicePrefs>().sounds = false; }, chimes},
      {"sounds while streaming", [](App& app) { app.state<StreamerMode>().streamer_mode = true; }, chimes},
  };
  for (const auto& [off, switch_off, happens, is_heard] : cases) {
    INFO(std::string(off));
    Caller me;
    const files::Path folder = data_folders::sounds(me.app.state<app::Session>().server);
    for (const std::string& address : audio::SoundPlayer().prefetch_cues({}))
      files::replace(folder / fmt::format("{}.mp3", cue_name(*audio::cue_for_address(address))), std::string(257, 'x'));
    app::prefetch_cues(me.app);
    REQUIRE_FALSE(me.has_sent<commands::FetchSound>());
    files::remove_tree(folder);

    switch_off(me.app);
    happens(me);
    me.app.state<Notifications>() = {};
    me.app.state<StreamerMode>() = {};
    if (!is_heard) app::play_cue(me.app, SoundCue::Mute, 1);
    for (int tries = 0; tries < 2000 && !me.has_sent<commands::FetchSound>(); ++tries) {
      std::this_thread::sleep_for(10ms);
      app::prefetch_cues(me.app);
    }
    // This is the last sound that was asked for, and "Mute" is always the first.
    CHECK((audio::cue_for_address(me.sent<commands::FetchSound>().address) != SoundCue::Mute) == is_heard);
  }
}
