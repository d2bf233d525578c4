#pragma once

#include <cstdint>
#include <vector>

#include "discord/settings_proto/user_settings.h"

// The order of the server rail, as the account keeps it. A server outside all folders is a folder without an id.
namespace discord::settings_proto {

enum class Placement : uint8_t { Top, End, IntoFolder, BeforeFolder, AfterFolder, BeforeGuild, AfterGuild };

// False: nothing changes. `target` is the folder's or the server's id.
bool place_guild(std::vector<GuildFolder>&, Snowflake guild, Placement, uint64_t target = 0);
bool place_folder(std::vector<GuildFolder>&, int64_t folder, Placement, uint64_t target = 0);

}
