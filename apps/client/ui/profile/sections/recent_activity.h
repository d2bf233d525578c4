#pragma once

#include "ui/profile/shown_person.h"

namespace ui::profile {

// What somebody played and heard lately. False: nothing is known.
bool draw_recent_activity(App&, Ui&, const ShownPerson&);

}
