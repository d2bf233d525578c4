#pragma once

#include "app/app.h"

// Pages elsewhere to which the tabs of a server's settings lead.
namespace ui::server_settings {

// Unsaved changes keep the user from leaving for another page.
void leave_for_boosts(App&);
void leave_for_badge_packs(App&);

void open_guild_on_web(App&);

}
