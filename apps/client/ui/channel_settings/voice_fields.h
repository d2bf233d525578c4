#pragma once

#include "app/pages.h"
#include "ui/channel_settings/fields.h"

namespace ui::channel_settings {

// The region can be chosen once the whole channel is loaded.
void draw_voice_fields(App&, Ui&, const Channel&, ChannelEdit&, const app::Loaded<json::Value>& whole_channel);

}
