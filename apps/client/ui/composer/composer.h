#pragma once

#include <string_view>

#include "app/app.h"
#include "discord/model/channel.h"
#include "toolkit/types.h"

namespace toolkit {
class Ui;
}

namespace ui::composer {

// The message box of the open channel, as high as it needs to be, and the bars above it.
void draw(App&, toolkit::Ui&, const discord::model::Channel&);

// Replaces the draft with "/name", which opens the command picker.
void start_command(App&, discord::model::Snowflake channel, std::string_view name = {});

}
