#pragma once

#include "app/app.h"
#include "discord/model/snowflake.h"

// Makes a link to a channel, to copy or to send to friends.
namespace ui::invite {

void open_dialog(App&, discord::model::Snowflake channel);
void open_for_server(App&, discord::model::Snowflake guild);  // to its open channel, else to its first
void draw_dialog(App&, toolkit::Context&);

}
