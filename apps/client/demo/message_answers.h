/*
 * Entry points for message commands. Those that fetch or send messages return before their answer
 * is ready, while the rest send their events before they return, so callers of the former must
 * wait for the event.
 */
#pragma once

#include "backend/commands/media.h"
#include "backend/commands/messages.h"
#include "backend/commands/relationships.h"
#include "demo/world.h"

// Answers commands about messages, and reports the changes as the service would.
namespace demo {

namespace commands = backend::commands;

void fetch_messages(const WorldRef&, commands::FetchMessages&&);
void send_message(const WorldRef&, commands::SendMessage&&);
void edit_message(const WorldRef&, commands::EditMessage&&);

void pin_message(World&, Snowflake channel, Snowflake message, bool pinned);
void delete_message(World&, Snowflake channel, Snowflake message);
void set_my_reaction(World&, Snowflake channel, Snowflake message, json::Value emoji, bool reacts);

void fetch_sound(const WorldRef&, commands::FetchSound&&);

}
