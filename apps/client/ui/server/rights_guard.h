#pragma once

#include <optional>

#include "app/app.h"
#include "discord/routes/checked_rights.h"
#include "store/permissions_change.h"

namespace ui::server {

// Returns the pass that a route for changing permissions demands. None: the change would take permissions from the
// user, or show a channel to others or hide it from them, so the user is asked first. Once they agree, `again` runs,
// and must call this again.
std::optional<discord::routes::CheckedRights> check_rights(app::App&, const store::RightsChange&, app::Action again);

}
