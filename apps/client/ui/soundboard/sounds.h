#pragma once

#include <functional>
#include <memory>
#include <string>

#include "app/app.h"
#include "backend/events/media.h"
#include "discord/model/snowflake.h"
#include "media/audio/soundboard_sound.h"

// Soundboard sounds as they are heard on this machine. A volume is the sound's own, 0 to 1; the user's soundboard and
// output volumes scale it.
namespace ui::soundboard {

using SoundFile = std::shared_ptr<const std::string>;

// Downloads it first, the first time.
void play_sound(App&, discord::model::Snowflake sound, float volume, media::Owner by = media::Owner::Me);
void play_file(App&, SoundFile, float volume, media::Owner by = media::Owner::Me);  // one that isn't uploaded yet

void sound_fetched(App&, const events::SoundFetched&);

// Where they go; a test listens here.
struct Loudspeaker {
  std::function<void(SoundFile, float volume, media::Owner by)> play = audio::play_soundboard_sound;
  static constexpr auto lives = app::Lives::Program;
};

}
