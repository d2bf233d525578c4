#pragma once

#include "app/app.h"
#include "discord/model/snowflake.h"
#include "toolkit/types.h"

// The menu of a person on the friends page, and the question before a friendship ends.
namespace ui::friends::friend_menu {

void open(App&, discord::model::Snowflake user, toolkit::Vec2 at);
void draw(App&, toolkit::Context&);

// `where`: as the service names the place the user is at.
void ask_to_remove(App&, discord::model::Snowflake user, const char* where);

}
