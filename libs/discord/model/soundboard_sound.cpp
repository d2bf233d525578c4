#include "discord/model/soundboard_sound.h"

#include <fmt/format.h>

#include "discord/addresses.h"
#include "discord/model/lenient.h"

namespace discord::model {
namespace {

using Sound = SoundboardSound;

constexpr json::Fields sound_fields{json::field<&Sound::id>("sound_id"),
                                    json::field<&Sound::name>("name"),
                                    json::field<&Sound::volume>("volume"),
                                    json::field<&Sound::emoji_id>("emoji_id"),
                                    json::nullable<&Sound::emoji_name>("emoji_name"),
                                    json::field<&Sound::guild>("guild_id"),
                                    json::field<&Sound::available>("available"),
                                    json::field<&Sound::user>("user")};

}

std::string sound_address(Snowflake sound) {
  return fmt::format("{}/soundboard-sounds/{}", addresses::MEDIA, sound.value);
}

bool read(json::Reader& reader, SoundboardSound& sound) {
  if (!sound_fields.read(reader, sound, "SoundboardSound")) return false;
  return sound.id.value != 0 || reader.fail("missing field `sound_id`");
}

std::vector<SoundboardSound> read_sound_list(const json::Value& list) {
  std::vector<SoundboardSound> sounds;
  for (const json::Value& item : list.items())
    if (auto sound = taken<SoundboardSound>(item)) sounds.push_back(std::move(*sound));
  return sounds;
}

}
