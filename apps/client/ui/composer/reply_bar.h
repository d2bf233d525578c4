#pragma once

#include <string>

#include "app/app.h"
#include "discord/model/snowflake.h"

namespace toolkit {
class Ui;
}

namespace ui::composer {

// Shows whom the next message replies to. False: it is no reply, so there is no bar.
bool draw_reply_bar(App&, toolkit::Ui&, discord::model::Snowflake channel);

std::string spoken_reply(App&, discord::model::Snowflake channel);  // what the bar says; empty: there is no bar

}
