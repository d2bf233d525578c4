/*
 * Plays a sound from the loaded files, or notes it as pending, asks the backend for its file and
 * plays it when sound_fetched brings the bytes. Both ways end in play_file, which hands the
 * loudspeaker a shared volume and keeps a weak hold on it. update_volumes rewrites that volume
 * each frame, so a change of settings reaches sounds that are already playing.
 */
#include "ui/soundboard/sounds.h"

#include <algorithm>
#include <map>
#include <vector>

#include "backend/commands/media.h"
#include "backend/link.h"
#include "base/log.h"
#include "calls/voice_call.h"
#include "discord/api/server.h"
#include "discord/model/soundboard_sound.h"
#include "local/prefs/voice.h"
#include "store/users.h"

namespace ui::soundboard {
namespace {

constexpr size_t MOST_KEPT = 16 << 20;  // bytes
constexpr int MOST_AWAITED = 3;         // of one person; no more are heard at once

struct Play {
  float volume = 0;  // the sound's own
  std::optional<Snowflake> player;
};

// Sound files that are loaded, and sounds that wait for theirs, by address.
struct Downloads {
  std::map<std::string, SoundFile> files;
  size_t bytes = 0;  // of these files
  std::map<std::string, Play> pending;
};

struct Playing {
  struct Sound {
    Play play;
    std::weak_ptr<std::atomic<float>> volume;  // gone when the sound has ended
  };
  std::vector<Sound> sounds;
  static constexpr auto lives = app::Lives::Program;
};

// Previews and the user's own sounds in the call both belong to Me.
media::Owner owner_of(App& app, const std::optional<Snowflake>& player) {
  return !player || store::is_me(app.store(), *player) ? media::Owner::Me : media::owner_of(*player);
}

// A preview is never silenced, in a call or out of one.
bool is_silenced(App& app, const std::optional<Snowflake>& player) {
  return player && (!voice_call::current(app) || voice_call::is_deafened(app) ||
                    is_locally_muted(app.state<prefs::VoicePrefs>(), *player));
}

// Volumes are percentages, hence the 10,000: 50 and 100 give a factor of 0.5, while 200 and 200
// would give 4 and are held at 2.
float heard_volume(App& app, const Play& play) {
  const auto& voice = app.state<prefs::VoicePrefs>();
  if (is_silenced(app, play.player)) return 0;
  return std::clamp(play.volume, 0.f, 1.f) *
         std::clamp(voice.soundboard_volume * voice.output_volume / 10'000, 0.f, 2.f);
}

}

void play_sound(App& app, Snowflake sound, float volume, std::optional<Snowflake> player) {
  if (is_silenced(app, player)) return;
  auto& downloads = app.state<Downloads>();
  const std::string address = discord::server::media_url(sound_address(sound));
  if (const auto file = downloads.files.find(address); file != downloads.files.end())
    return play_file(app, file->second, volume, player);
  const auto is_theirs = [&](const auto& each) { return each.second.player == player; };
  // The user's own sounds and previews are exempt from this limit.
  if (owner_of(app, player) != media::Owner::Me && std::ranges::count_if(downloads.pending, is_theirs) >= MOST_AWAITED)
    return;
  downloads.pending[address] = {volume, player};
  send_command(app.link(), commands::FetchSound{address});
}

// The volume is worked out now, not when the sound was requested: if the user deafened themselves
// during the download, it starts at 0 and can still become audible.
void play_file(App& app, SoundFile file, float volume, std::optional<Snowflake> player) {
  const Play play{volume, player};
  const auto heard = std::make_shared<std::atomic<float>>(heard_volume(app, play));
  app.state<Playing>().sounds.push_back({play, heard});
  app.state<Loudspeaker>().play(std::move(file), heard, owner_of(app, player));
}

void sound_fetched(App& app, const events::SoundFetched& event) {
  auto& downloads = app.state<Downloads>();
  const auto pending = downloads.pending.extract(event.address);
  // Also drops the second answer when an address was requested twice before its file came; the
  // sound plays once.
  if (!pending) return;
  if (!event.bytes) return log::warn("talverno::ui::soundboard", "soundboard: couldn't download {}", event.address);
  // Past the limit everything older goes at once: 15 MiB held plus 2 MiB new leaves just the 2.
  // Sounds that are playing hold their own share of their file.
  if ((downloads.bytes += (*event.bytes)->size()) > MOST_KEPT) {
    downloads.files.clear();
    downloads.bytes = (*event.bytes)->size();
  }
  downloads.files[event.address] = *event.bytes;
  play_file(app, *event.bytes, pending.mapped().volume, pending.mapped().player);
}

void update_volumes(App& app, toolkit::Context&) {
  std::erase_if(app.state<Playing>().sounds, [&](const Playing::Sound& sound) {
    const auto volume = sound.volume.lock();
    if (volume) *volume = heard_volume(app, sound.play);
    return !volume;
  });
}

}
