#pragma once

#include "app/app.h"
#include "discord/model/snowflake.h"
#include "toolkit/ui.h"

// The pages of a server that show in place of a channel. A page stays until a channel or another server is opened.
namespace ui::guild_pages {

bool may_see_members(const store::Store&, discord::model::Snowflake guild);
void open_members_page(App&, discord::model::Snowflake guild);
bool is_shown(App&);
void draw_page(App&, toolkit::Ui&);

}
