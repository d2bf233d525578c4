#pragma once

#include <optional>

#include "app/app.h"
#include "discord/model/snowflake.h"

namespace app {

using discord::model::Snowflake;

// They have gone at the service; whoever shows them moves on. `parent`: of a thread, where one lands then.
void remove_message(App&, Snowflake channel, Snowflake message);
void remove_channel(App&, Snowflake channel, std::optional<Snowflake> parent = {});

}
