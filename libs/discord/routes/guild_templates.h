#pragma once

#include <cstdint>
#include <string>

#include "discord/routes/route.h"

namespace discord::routes {

// The channels and roles that a new server starts with.
enum class GuildTemplate : uint8_t { Empty, Gaming, Friends, StudyGroup, SchoolClub, LocalCommunity, Creators };

struct NewGuild {
  GuildTemplate from = GuildTemplate::Empty;
  std::string name;
  std::string icon;  // a data address; empty: none
};

Route<json::Value> create_guild(const NewGuild&);

}
