#pragma once

#include <vector>

#include "ui/context_menu/context_menu.h"

// What menus offer to make a server, a category or a channel louder or quieter. Every change shows at once and is then
// saved in the account's settings.
namespace ui::guild_menu {

using context_menu::MenuItem;

MenuItem server_mute_item(App&, Snowflake guild);
MenuItem server_notifications_item(App&, Snowflake guild);
MenuItem hide_muted_item(App&, Snowflake guild);
void add_show_all_item(App&, std::vector<MenuItem>&, Snowflake guild);  // servers that offer channels to choose from

MenuItem channel_mute_item(App&, Snowflake channel, const char* mute, const char* unmute);
MenuItem channel_notifications_item(App&, Snowflake channel, const char* by_default);

// Some servers let their members choose the channels that are listed.
bool chooses_channels(App&, Snowflake guild);
MenuItem channel_list_item(App&, Snowflake category);

}
