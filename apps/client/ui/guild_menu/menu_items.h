#pragma once

#include "app/app.h"
#include "discord/model/snowflake.h"
#include "ui/widgets/menu.h"

// What the menus about servers, channels and conversations have in common.
namespace ui::guild_menu {

using MenuItem = menu::Item<app::Action>;

MenuItem copy_id_item(const char* label, const char* notice, Snowflake id);

}
