#pragma once

#include "app/wishes/channel_settings.h"
#include "ui/channel_settings/fields.h"

// What a forum or media channel has on its Overview tab, below its name.
namespace ui::channel_settings {

void lead_to(App&, wishes::OpenChannelSettings::Part);  // the fields show that part when they are drawn next
void draw_forum_fields(App&, Ui&, const Channel&, ChannelEdit&);

}
