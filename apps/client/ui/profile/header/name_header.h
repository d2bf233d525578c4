#pragma once

#include "ui/profile/shown_person.h"

namespace ui::profile {

// Under the name: handle, pronouns, server tag and badges.
void draw_name_header(App&, Ui&, const ShownPerson&);

}
