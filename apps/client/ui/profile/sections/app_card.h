#pragma once

#include "ui/profile/full_profile_host.h"
#include "ui/profile/shown_person.h"

namespace ui::profile {

// The full profile of an application.
void draw_app_card(App&, Ui&, const ShownPerson&, std::optional<Section>&);

}
