#pragma once

#include "discord/model/channel.h"
#include "ui/widgets/names.h"

namespace ui::channel_settings {

// A role's or a member's overwrite, as a draft.
struct OverwriteEdit {
  Snowflake id;
  bool for_member = false;
  Permissions allow, deny;
  bool operator==(const OverwriteEdit&) const = default;
};

// A row for each permission of that kind of channel. Only those that are `mine` can be changed.
void draw_overwrite_rows(Ui&, OverwriteEdit&, ChannelType, Permissions mine);

}
