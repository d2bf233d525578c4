#pragma once

#include "ui/profile/shown_person.h"

namespace ui::profile {

// The accounts that somebody has elsewhere.
void draw_connections(App&, Ui&, const ShownPerson&);

}
