#pragma once

#include "app/app.h"

// Finds a conversation, a friend, a server or a channel by a part of its name, and goes there.
namespace ui::quick_switcher {

void open(App&);
bool is_open(App&);
void toggle(App&);
void draw(App&, toolkit::Context&);

}
