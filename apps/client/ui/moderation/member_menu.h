#pragma once

#include "app/app.h"
#include "toolkit/types.h"
#include "ui/moderation/requests.h"

// The menu of a server's member, by right-click on the name or picture.
namespace ui::moderation::member_menu {

void open(App&, const moderation::Member&, toolkit::Vec2 at);
bool is_open(App&);

}
