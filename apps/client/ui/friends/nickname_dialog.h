#pragma once

#include "app/app.h"
#include "discord/model/snowflake.h"
#include "toolkit/fwd.h"

// The user's nickname for a friend; nobody else sees it.
namespace ui::friends {

const char* nickname_label(App&, discord::model::Snowflake user);  // of the menu row; null: no friend
void edit_nickname(App&, discord::model::Snowflake user);
void draw_nickname_dialog(App&, toolkit::Context&);

}
