#pragma once

#include <vector>

#include "discord/model/snowflake.h"

namespace backend::commands {

// Answered by one SOUNDBOARD_SOUNDS dispatch for each guild.
struct RequestSoundboardSounds {
  std::vector<discord::model::Snowflake> guilds;
};

}
