#pragma once

#include <cstdint>

#include "app/app.h"
#include "discord/settings_proto/folder_moves.h"

// Moves a server or a folder in the rail: at once here, then in the account's settings.
namespace ui::guild_menu {

using discord::settings_proto::Placement, discord::settings_proto::Snowflake;

void move_server(App&, Snowflake guild, Placement, uint64_t target = 0);
void move_folder(App&, int64_t folder, Placement, uint64_t target = 0);

}
