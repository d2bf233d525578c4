#pragma once

#include "app/app.h"

// Where the tabs of a server's settings send the user on.
namespace ui::server_settings {

void leave_for_boosts(App&);  // refused while there are unsaved changes
void open_guild_on_web(App&);

}
