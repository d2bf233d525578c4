#pragma once

#include <span>
#include <vector>

#include "discord/model/message.h"

// The newest messages of each channel, so that a conversation shows before the service has answered.
namespace message_cache {

using discord::model::Message, discord::model::Snowflake;

// On a thread of its own. `today`: the id of last midnight; all since then are kept, 50 at least, 1000 at most.
void save(Snowflake account, Snowflake channel, std::span<const Message>, Snowflake today);

std::vector<Message> load(Snowflake account, Snowflake channel);  // ascending; empty: there are none

std::vector<Message> selected(std::span<const Message>, Snowflake today);  // the newest first

}
