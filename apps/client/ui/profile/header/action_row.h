#pragma once

#include "ui/profile/shown_person.h"

namespace ui::profile {

// The main buttons of a profile: message somebody, or ask for their friendship.
void draw_action_row(App&, Ui&, const ShownPerson&);

}
