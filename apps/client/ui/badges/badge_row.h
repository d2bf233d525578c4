#pragma once

#include "ui/profile/shown_person.h"

namespace ui::badges {

// Beside the name of a profile, in a row: what they collected, else what the service gave them.
void draw_row(App&, Ui&, const profile::ShownPerson&);

}
