#pragma once

#include "app/app.h"
#include "discord/model/guild_settings.h"
#include "ui/widgets/names.h"

// The three steps that make a guild a community.
namespace ui::server_settings {

void open_community_setup(App&, const GuildSettings&);
void close_community_setup(App&);
void draw_community_setup(App&, Context&, const GuildSettings&);

}
