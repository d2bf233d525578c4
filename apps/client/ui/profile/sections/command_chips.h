#pragma once

#include "ui/profile/shown_person.h"

namespace ui::profile {

// A bot's first slash commands. A click begins that command in the message box.
void draw_command_chips(App&, Ui&, const ShownPerson&);

}
