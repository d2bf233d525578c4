#pragma once

#include <optional>

#include "app/app.h"
#include "discord/model/channel.h"
#include "ui/widgets/names.h"

namespace ui::channel_settings {

// The button "+" and its list of the roles and members that have no overwrite yet. Returns an empty overwrite for the
// one that was picked.
std::optional<PermissionOverwrite> draw_overwrite_picker(App&, Ui&, const Rect& button, const Channel&, bool enabled);

}
