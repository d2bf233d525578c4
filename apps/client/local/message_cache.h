#pragma once

#include <span>
#include <vector>

#include "discord/model/account_id.h"
#include "discord/model/message.h"

// The newest messages of each channel, so that a conversation shows before the service has answered.
namespace message_cache {

using discord::model::AccountId, discord::model::Message, discord::model::Snowflake;

// Writes the newest messages, on a thread of its own: all since `today`, the id of last midnight, but 50 at least and
// 1000 at most.
void save(const AccountId&, Snowflake channel, std::span<const Message>, Snowflake today);

std::vector<Message> load(const AccountId&, Snowflake channel);  // ascending; empty: there are none

std::vector<Message> selected(std::span<const Message>, Snowflake today);  // the newest first

}
