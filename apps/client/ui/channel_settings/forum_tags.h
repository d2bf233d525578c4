#pragma once

#include "app/app.h"
#include "discord/model/channel.h"
#include "ui/widgets/names.h"

namespace ui::channel_settings {

// A forum's tags, and the dialog that edits one. Each change is sent at once.
void draw_forum_tags(App&, Ui&, const Channel&, bool begins_new_tag);

}
