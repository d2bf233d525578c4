#pragma once

#include <span>
#include <vector>

#include "app/app.h"
#include "discord/model/snowflake.h"

namespace ui::guild_menu {

using discord::model::Snowflake;

std::vector<Snowflake> unread_channels(const store::Store&, std::span<const Snowflake> guilds);  // also muted ones
void mark_servers_read(App&, std::span<const Snowflake> guilds);  // all of them, here and on the service

}
