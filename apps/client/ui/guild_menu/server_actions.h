#pragma once

#include "ui/context_menu/context_menu.h"

// The rows that the rail's menu and the header's menu of a server share. Each gives none for those who may not use it.
namespace ui::guild_menu {

using context_menu::MenuItem, context_menu::MenuItems;

MenuItems invite_items(App&, Snowflake guild);
MenuItems create_items(App&, Snowflake guild);  // channel, category, event
MenuItem privacy_item(Snowflake guild);
MenuItem server_profile_item(Snowflake guild);
MenuItems leave_items(App&, Snowflake guild);

}
