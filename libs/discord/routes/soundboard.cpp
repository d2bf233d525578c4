#include "discord/routes/soundboard.h"

#include "discord/routes/building.h"

namespace discord::routes {

Route<std::vector<SoundboardSound>> default_sounds() {
  return {Get, path("/soundboard-default-sounds")};
}

Route<> send_sound(Snowflake voice_channel, const SoundboardSound& sound) {
  return {Post, path("/channels/{}/send-soundboard-sound", voice_channel),
          without_nulls(object({{"sound_id", sound.id}, {"source_guild_id", sound.guild}}))};
}

}
