#pragma once

#include <span>

#include "app/app.h"
#include "discord/model/snowflake.h"

namespace ui::guild_menu {

using discord::model::Snowflake;

void mark_servers_read(App&, std::span<const Snowflake> guilds);  // every channel, here and on the service

}
