#pragma once

#include "discord/model/channel.h"
#include "ui/widgets/names.h"

namespace ui::channel_settings {

// A row for each permission of that kind of channel. Only those that are `mine` can be changed.
void draw_overwrite_rows(Ui&, PermissionOverwrite&, ChannelType, Permissions mine);

}
