#pragma once

#include <optional>

#include "app/app.h"
#include "discord/routes/weighed.h"
#include "store/permissions_change.h"

namespace ui::server {

// Whoever changes rights gets here what its route takes. None: the change locks its user out, or shows a channel to
// others or hides it from them, so the user is asked first. `again` runs once they agree, and comes back here.
std::optional<discord::routes::Weighed> weigh(app::App&, const store::RightsChange&, app::Action again);

}
