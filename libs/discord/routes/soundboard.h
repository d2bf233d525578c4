#pragma once

#include <vector>

#include "discord/model/soundboard_sound.h"
#include "discord/routes/route.h"

namespace discord::routes {

Route<std::vector<SoundboardSound>> default_sounds();
Route<> send_sound(Snowflake voice_channel, const SoundboardSound&);

}
