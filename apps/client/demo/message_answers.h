#pragma once

#include "backend/commands/media.h"
#include "backend/commands/messages.h"
#include "backend/commands/relationships.h"
#include "demo/world.h"

// What the service would report after such a change.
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
