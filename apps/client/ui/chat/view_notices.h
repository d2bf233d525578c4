#pragma once

#include <string_view>

#include "app/app.h"
#include "discord/model/channel.h"

namespace toolkit {
class Ui;
}

namespace ui::chat {

void draw_channel_start_notice(App&, toolkit::Ui&, const discord::model::Channel&);  // above its first message
void draw_load_error_row(App&, toolkit::Ui&, discord::model::Snowflake channel, std::string_view error);

// In the middle of the region.
void draw_unsupported_channel_notice(toolkit::Ui&, discord::model::ChannelType);
void draw_no_channel_notice(toolkit::Ui&);

}
