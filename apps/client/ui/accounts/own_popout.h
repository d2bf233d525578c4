#pragma once

#include "app/app.h"
#include "toolkit/types.h"

// One's own profile above the account panel, with what one sets about oneself.
namespace ui::accounts::own_popout {

void toggle(App&, const toolkit::Rect& panel);
void close(App&);
void draw(App&, toolkit::Context&);

}
