#pragma once

#include <optional>
#include <string>
#include <vector>

#include "discord/model/user.h"

namespace discord::model {

struct SoundboardSound {
  Snowflake id{};
  std::string name = "Sound";
  float volume = 1;  // 0 to 1
  std::optional<Snowflake> emoji_id{};
  std::string emoji_name{};
  std::optional<Snowflake> guild{};  // none: one of the service's own
  bool available = true;             // false: the guild has lost the boosts for it
  std::optional<User> user{};        // who uploaded it; sent only to those who manage expressions
};

std::string sound_address(Snowflake sound);

// A field that can't be read keeps its default. A list leaves out sounds without an id.
bool read(json::Reader&, SoundboardSound&);
std::vector<SoundboardSound> read_sound_list(const json::Value& list);

}
