#pragma once

#include "ui/profile/shown_person.h"

namespace ui::profile {

void draw_account_age(Ui&, const ShownPerson&);         // beside a conversation
void draw_member_dates(App&, Ui&, const ShownPerson&);  // in the full profile
void draw_roles(App&, Ui&, const ShownPerson&);
void draw_app_membership(App&, Ui&, const ShownPerson&);  // dates and roles on an application's card

}
