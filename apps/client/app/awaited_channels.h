#pragma once

#include <optional>
#include <string>

#include "app/app.h"
#include "discord/model/channel.h"
#include "discord/model/snowflake.h"

// Pending channels. They open before the service has reported them: a first conversation with somebody, which goes by
// that person's id until it is made, and threads that haven't been fetched yet. Each has its message box at once. What
// is sent there waits for the channel, so nothing that the user types ends up in the channel that they left.
namespace app {

using discord::model::Channel, discord::model::Snowflake;

const Channel* awaited_channel(App&, Snowflake);  // null: it isn't one

// The id that a channel has now, for code that noted its id while it was pending. Any other id is returned as it is.
Snowflake own_id(App&, Snowflake channel);

Snowflake conversation_with(App&, Snowflake user);  // asks the service to open one if there is none

// The key that keeps the calls which open, accept and close a conversation in order, so that the last one wins. It uses
// the other person's id, since the conversation has none before it opens.
std::string conversation_record(const Channel&);

void close_conversation(App&, Snowflake channel);  // it goes at once, and comes back with the next message

void open_unknown_thread(App&, Snowflake thread, std::optional<Snowflake> message = {});  // and jumps to the message

std::optional<Channel> thread_on_show(App&);      // the open one; none: no thread is open
void reopen_thread(App&, const Channel& thread);  // unless it was deleted: lists of threads omit archived ones

void conversation_opened(App&, Snowflake channel);  // the service has made it, perhaps after a reload
void stop_awaiting(App&);                           // the account is left; messages that wait there count as not sent

}
