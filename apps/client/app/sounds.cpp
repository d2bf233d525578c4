/*
 * Decides whether a cue may be heard and passes it to the one player, which lives as long as the
 * program. The sounds themselves are fetched: prefetch_cues sends a command for each address that
 * the player names, and cue_fetched hands over what comes back.
 */
#include "app/sounds.h"

#include <algorithm>

#include "app/account/session.h"
#include "backend/commands/media.h"
#include "backend/link.h"
#include "base/log.h"
#include "local/data_folders.h"
#include "local/prefs/notifications.h"
#include "local/prefs/privacy.h"

namespace app {
namespace {

struct Sounds {
  audio::SoundPlayer player;
  static constexpr auto lives = Lives::Program;
};

bool are_sounds_off(App& app) {
  const auto& streamer = app.state<prefs::StreamerMode>();
  return app.state<prefs::Notifications>().sounds_off || (streamer.streamer_mode && streamer.streamer_no_sounds);
}

}

bool is_audible(App& app, SoundCue cue) {
  const auto& wanted = app.state<prefs::Notifications>();
  if (are_sounds_off(app)) return false;
  if (cue == SoundCue::CallRinging && !wanted.sound_ring) return false;
  return std::ranges::find(wanted.muted_cues, audio::cue_name(cue)) == wanted.muted_cues.end();
}

void play_cue(App& app, SoundCue cue, float volume) {
  if (is_audible(app, cue)) app.state<Sounds>().player.play_cue(cue, volume);
}

void preview_cue(App& app, SoundCue cue, float volume) {
  // Leaves out the settings of the single cue, so that a muted one can still be tried. Only the
  // switches for all sounds count.
  if (!are_sounds_off(app)) app.state<Sounds>().player.play_cue(cue, volume);
}

void set_looping_cue(App& app, std::optional<SoundCue> cue, float volume) {
  // A cue that may not be heard is passed on as none, just like a call without one.
  app.state<Sounds>().player.set_looping_cue(cue && is_audible(app, *cue) ? cue : std::nullopt, volume);
}

void prefetch_cues(App& app) {
  const auto& session = app.state<Session>();
  if (session.demo) return;
  for (std::string& address : app.state<Sounds>().player.prefetch_cues(data_folders::sounds(session.server)))
    send_command(app.link(), commands::FetchSound{std::move(address)});
}

void cue_fetched(App& app, const events::SoundFetched& event) {
  const auto cue = audio::cue_for_address(event.address);
  if (!cue) return;
  audio::SoundPlayer& player = app.state<Sounds>().player;
  if (event.bytes) return player.load_cue(*cue, *event.bytes);
  log::debug("talverno::audio", "voice cue: couldn't download {}: {}", audio::cue_name(*cue), event.bytes.error().text);
  // Only a 404 marks the sound as absent. Other failures, such as a lost connection, say nothing
  // about whether it exists.
  if (event.bytes.error().status == 404) player.note_absent(event.address);
}

}
