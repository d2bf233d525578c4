#pragma once

#include "app/app.h"

// Where the tabs of a server's settings send the user on.
namespace ui::server_settings {

// Unsaved changes keep the user from leaving for another page.
void leave_for_boosts(App&);
void leave_for_badge_packs(App&);

void open_guild_on_web(App&);

}
