#include "ui/soundboard/sounds.h"

#include <algorithm>
#include <map>

#include "backend/commands/media.h"
#include "backend/link.h"
#include "base/log.h"
#include "discord/api/server.h"
#include "discord/model/soundboard_sound.h"
#include "local/prefs/voice.h"

namespace ui::soundboard {
namespace {

constexpr size_t MOST_KEPT = 16 << 20;  // bytes
constexpr int MOST_AWAITED = 3;         // of one person's, as many as are heard at once

// Both by address.
struct Downloads {
  struct Wish {
    float volume = 0;
    media::Owner by{};
  };
  std::map<std::string, SoundFile> files;
  size_t bytes = 0;  // of these files
  std::map<std::string, Wish> pending;
};

}

void play_sound(App& app, discord::model::Snowflake sound, float volume, media::Owner by) {
  auto& downloads = app.state<Downloads>();
  const std::string address = discord::server::media_url(sound_address(sound));
  if (const auto file = downloads.files.find(address); file != downloads.files.end())
    return play_file(app, file->second, volume, by);
  const auto is_theirs = [by](const auto& each) { return each.second.by == by; };
  if (by != media::Owner::Me && std::ranges::count_if(downloads.pending, is_theirs) >= MOST_AWAITED) return;
  downloads.pending[address] = {volume, by};
  send_command(app.link(), commands::FetchSound{address});
}

void play_file(App& app, SoundFile file, float volume, media::Owner by) {
  const auto& voice = app.state<prefs::VoicePrefs>();
  const float scale = voice.soundboard_volume / 100 * voice.output_volume / 100;
  app.state<Loudspeaker>().play(std::move(file), std::clamp(volume, 0.f, 1.f) * scale, by);
}

void sound_fetched(App& app, const events::SoundFetched& event) {
  auto& downloads = app.state<Downloads>();
  const auto pending = downloads.pending.extract(event.address);
  if (!pending) return;
  if (!event.bytes) return log::warn("talverno::ui::soundboard", "soundboard: couldn't download {}", event.address);
  if ((downloads.bytes += (*event.bytes)->size()) > MOST_KEPT) {
    downloads.files.clear();
    downloads.bytes = (*event.bytes)->size();
  }
  downloads.files[event.address] = *event.bytes;
  play_file(app, *event.bytes, pending.mapped().volume, pending.mapped().by);
}

}
