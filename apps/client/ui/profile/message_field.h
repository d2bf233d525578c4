#pragma once

#include <string>

#include "ui/profile/shown_person.h"

namespace ui::profile {

Id message_field_id(Snowflake user);

// A field for a message to them. `answered`: the message replies to their status.
void draw_message_field(App&, Ui&, const ShownPerson&, std::string& text, bool answered);

}
