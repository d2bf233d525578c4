#include <doctest/doctest.h>

#include "base/json/parse.h"
#include "discord/model/soundboard_sound.h"

using namespace discord::model;

TEST_CASE("a list of sounds loses only those without an id, and a bad field keeps its default") {
  const auto sounds = read_sound_list(*json::parse(R"([
      {"sound_id": "+42", "name": "horn", "volume": 0.25, "emoji_name": "📯", "guild_id": "7", "available": false},
      {"sound_id": "-42"}, {"sound_id": "4x2"}, {"sound_id": 1.5}, {"name": "nameless"}, "horn", null,
      {"sound_id": 43, "name": null, "volume": "loud", "emoji_id": "x", "emoji_name": null, "available": 0}])"));

  REQUIRE(sounds.size() == 2);
  CHECK((sounds[0].id == Snowflake{42} && sounds[0].volume == 0.25f && sounds[0].guild == Snowflake{7}));
  CHECK_FALSE(sounds[0].available);
  CHECK((sounds[1].name == "Sound" && sounds[1].volume == 1 && sounds[1].available && !sounds[1].emoji_id));
}
