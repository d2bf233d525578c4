#pragma once

#include "app/app.h"
#include "backend/events/relationships.h"

namespace ui::friends {

// The service asks before it accepts a request of somebody with whom the user shares nothing.
void ask_about_stranger(App&, const events::FriendNeedsConfirming&);
void draw_stranger_dialog(App&, toolkit::Context&);

}
