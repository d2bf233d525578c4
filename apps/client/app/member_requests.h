#pragma once

#include <span>

#include "app/app.h"
#include "discord/model/message.h"

namespace app {

using discord::model::Message, discord::model::Snowflake;

// Asks the gateway for these members' nicknames and roles, and notes in the store that it did.
void request_members(App&, Snowflake guild, std::span<const Snowflake> users);

// Of those who wrote these messages or are mentioned there, as far as they aren't known.
void request_people_in(App&, Snowflake channel, std::span<const Message>);

}
