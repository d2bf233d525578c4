#pragma once

#include <string_view>

#include "discord/testing/world.h"

// The world in the shapes of the wire.
namespace discord::testing {

json::Value user_record(const Person&);
json::Value presence_record(const Person&);
json::Value member_record(const World&, const Guild&, Snowflake person);
json::Value role_records(const Guild&);
json::Value channel_records(const World&, const Guild&);                          // without threads
json::Value conversation_record(const World&, const Channel&, Snowflake viewer);  // names the others
json::Value relationship_record(const World&, const Person& whose, Snowflake other);
bool is_in_thread(const Channel&, Snowflake person);
json::Value thread_record(const Channel&, Snowflake viewer);  // with "member" for who is in it

json::Value guild_record(const Guild&);                                   // of the routes and of GUILD_UPDATE
json::Value joined_guild_record(World&, const Guild&, Snowflake member);  // of READY and of GUILD_CREATE

json::Value ready(World&, const Person&, std::string_view session);
json::Value ready_supplemental(World&, const Person&);

// Whoever closed a conversation sees it again with its next message.
bool is_closed_for(const Channel& conversation, Snowflake person);

// Whether the username, display name or nickname holds the query, in capitals or not.
bool is_called(const json::Value& member_or_ban, std::string_view query);

}
