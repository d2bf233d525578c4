#pragma once

#include "ui/profile/shown_person.h"

namespace ui::profile {

// How many friends and servers the user has in common with them. A click lists them in the full profile.
void draw_mutuals(App&, Ui&, const ShownPerson&);

}
