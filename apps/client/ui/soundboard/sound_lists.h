#pragma once

#include <map>
#include <vector>

#include "app/app.h"
#include "discord/model/soundboard_sound.h"

// The sounds of the user's guilds, and the sounds that are played into the call.
namespace ui::soundboard {

using discord::model::Snowflake, discord::model::SoundboardSound;

struct GuildSounds {
  std::map<Snowflake, std::vector<SoundboardSound>> lists;
};

void request_guild_sounds(App&);  // of the guilds whose whole list this gateway session hasn't been asked for yet

void send_sound(App&, const SoundboardSound&);  // to everybody in the call; a refusal is a toast

// Dispatches.
void sounds_listed(App&, json::Reader&);
void sound_changed(App&, json::Reader&);
void sound_deleted(App&, json::Reader&);
void effect_sent(App&, json::Reader&);

}
