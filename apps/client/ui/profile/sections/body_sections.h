#pragma once

#include "ui/profile/shown_person.h"

// Sections of a profile below the name. Each takes its own room and draws nothing where there is nothing to tell.
namespace ui::profile {

std::string add_app_url(Snowflake application);
void draw_add_app(Ui&, const ShownPerson&);
void draw_bio(App&, Ui&, const ShownPerson&);
void draw_current_activity(App&, Ui&, const ShownPerson&);

}
