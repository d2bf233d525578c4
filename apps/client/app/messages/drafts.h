#pragma once

#include <string>
#include <string_view>

#include "app/app.h"
#include "discord/model/snowflake.h"

// What is written in each channel's message box and not sent yet.
namespace app {

std::string& draft(App&, discord::model::Snowflake channel);
void give_back_draft(App&, discord::model::Snowflake channel, std::string_view text);  // in front of what is there
void forget_draft(App&, discord::model::Snowflake channel);

}
