#pragma once

#include "ui/context_menu/context_menu.h"

// The rows that a server's menus in the rail and in the header share. Users who may not use a row don't get it.
namespace ui::guild_menu {

using context_menu::MenuItem, context_menu::MenuItems;

MenuItems invite_items(App&, Snowflake guild);
MenuItems create_items(App&, Snowflake guild);  // channel, category, event
MenuItem privacy_item(Snowflake guild);
MenuItem server_profile_item(Snowflake guild);
MenuItems leave_items(App&, Snowflake guild);

}
