/*
 * Coroutines for the slow message commands, and two plain functions they share with other code,
 * which answer without a pause.
 */
#pragma once

#include "backend/commands/messages.h"
#include "demo/world.h"
#include "discord/model/message.h"

// Answers that take some time, as at the real service.
namespace demo {

namespace commands = backend::commands;

net::Task<> send_message_task(WorldRef, discord::model::OutgoingMessage);
net::Task<> fetch_messages_task(WorldRef, commands::FetchMessages);
// Also writes to the world: the messages of the page are stored.
std::vector<discord::model::Message> message_page(World&, Snowflake channel, std::optional<Snowflake> before);

json::Value reaction_data(Snowflake channel, Snowflake message, Snowflake user, json::Value emoji);

}
