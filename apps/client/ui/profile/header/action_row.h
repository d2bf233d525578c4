#pragma once

#include "ui/profile/shown_person.h"

namespace ui::profile {

// What one does with somebody first: write to them, or ask for their friendship.
void draw_action_row(App&, Ui&, const ShownPerson&);

}
