#pragma once

#include "app/app.h"
#include "toolkit/types.h"
#include "ui/moderation/requests.h"

// What one can do with a member of a server, by right-click on a name or picture.
namespace ui::moderation::member_menu {

void open(App&, const moderation::Member&, toolkit::Vec2 at);
bool is_open(App&);

}
