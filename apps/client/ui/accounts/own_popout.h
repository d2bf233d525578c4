#pragma once

#include "app/app.h"
#include "toolkit/types.h"

// The user's own profile above the account panel, with their status, orbs and accounts.
namespace ui::accounts::own_popout {

void toggle(App&, const toolkit::Rect& panel);
void close(App&);
void draw(App&, toolkit::Context&);

}
