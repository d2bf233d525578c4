#pragma once

#include "ui/profile/shown_person.h"

namespace ui::profile {

// The moving pictures that somebody has over their profile. They fade while the pointer is over the card.
void draw_profile_effect(App&, Ui&, const ShownPerson&, const Rect& card);

}
