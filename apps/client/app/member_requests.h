#pragma once

#include <span>
#include <string_view>

#include "app/app.h"
#include "discord/model/message.h"

namespace json {
class Reader;
}

namespace app {

using discord::model::Message, discord::model::Snowflake;

// Asks the gateway for these members' nicknames and roles, and notes in the store that it did.
void request_members(App&, Snowflake guild, std::span<const Snowflake> users);

// Asks for unknown people who wrote these messages or are mentioned there, or in a draft for that server. The same
// request asks for friends.
void request_people_in(App&, Snowflake channel, std::span<const Message>);

// Searches for a name that is being typed, once typing pauses. The people found are put into the store.
void search_members(App&, Snowflake guild, std::string_view name);

void members_refused(App&, json::Reader&);      // a dispatch: they were asked for too often
void look_up_members(App&, toolkit::Context&);  // in every frame

}
