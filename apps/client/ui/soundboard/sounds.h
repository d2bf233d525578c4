#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "app/app.h"
#include "backend/events/media.h"
#include "discord/model/snowflake.h"
#include "media/audio/soundboard_sound.h"

// Plays soundboard sounds on this machine. `volume` is the sound's own, 0 to 1; the user's soundboard and output
// volumes scale it. `player` is the person who plays the sound in the call: it falls silent when the user deafens
// themselves, mutes that person or hangs up. Without a player, it is a preview.
namespace ui::soundboard {

using SoundFile = std::shared_ptr<const std::string>;
using discord::model::Snowflake;

// A sound is downloaded the first time.
void play_sound(App&, Snowflake sound, float volume, std::optional<Snowflake> player = {});
void play_file(App&, SoundFile, float volume, std::optional<Snowflake> player = {});  // one that isn't uploaded yet

void sound_fetched(App&, const events::SoundFetched&);
void update_volumes(App&, toolkit::Context&);  // each frame: of what is playing

// Where sounds are played. A test replaces `play` to listen.
struct Loudspeaker {
  std::function<void(SoundFile, audio::LiveVolume, media::Owner by)> play = audio::play_soundboard_sound;
  static constexpr auto lives = app::Lives::Program;
};

}
