#pragma once

#include <span>

#include "app/app.h"
#include "discord/model/snowflake.h"

namespace app {

// Asks the gateway for these members' nicknames and roles, and notes in the store that it did.
void request_members(App&, discord::model::Snowflake guild, std::span<const discord::model::Snowflake> users);

}
