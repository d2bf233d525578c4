#pragma once

#include <optional>
#include <string>

#include "app/app.h"
#include "discord/model/channel.h"
#include "discord/model/snowflake.h"

// Pending channels. Channels that open before the service has told of them: the first conversation with somebody, which
// goes by their id until it is made, and threads that nobody has fetched yet. They have a message box at once, and what
// is sent there waits with them, so nothing that the user types can reach the channel that they left.
namespace app {

using discord::model::Channel, discord::model::Snowflake;

const Channel* awaited_channel(App&, Snowflake);  // null: it isn't one

// The id that a channel has now, for somebody who noted it while it was awaited. Any other id comes back as it is.
Snowflake own_id(App&, Snowflake channel);

Snowflake conversation_with(App&, Snowflake user);  // asks the service for it if there is none

// The record of the calls that open, accept and close a conversation, so that the last one counts. It is named by the
// other one's id, since nobody knows the conversation's own before it opens.
std::string conversation_record(const Channel&);

void close_conversation(App&, Snowflake channel);  // it goes at once, and comes back with the next message

void open_unknown_thread(App&, Snowflake thread, std::optional<Snowflake> message = {});  // and there to the message

std::optional<Channel> thread_on_show(App&);      // none: another channel
void reopen_thread(App&, const Channel& thread);  // unless it was deleted: lists of threads name no archived ones

void conversation_opened(App&, Snowflake channel);  // the service has made it, perhaps after a reload
void stop_awaiting(App&);                           // the account is left; what waits there counts as not sent

}
