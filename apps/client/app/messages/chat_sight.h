#pragma once

#include <optional>

#include "app/app.h"
#include "discord/model/snowflake.h"

// Whether the open channel's messages are on the screen. Those of a voice channel stand in a panel beside its call.
namespace app {

struct CallChat {
  bool is_open = false;
};

std::optional<discord::model::Snowflake> chat_in_sight(App&);
void reveal_chat(App&);  // for what leads to the open channel's messages or to its composer

}
