#pragma once

#include "ui/profile/shown_person.h"

namespace ui::profile {

// Asks for a friendship, or ends one. Draws nothing for blocked people.
void draw_friend_button(App&, Ui&, const Rect&, const ShownPerson&);

void ask_friend(App&, Snowflake user);

}
