#pragma once

#include <string_view>

#include "discord/testing/world.h"

// Turns the test server's world into the JSON records that clients get.
namespace discord::testing {

json::Value user_record(const Person&);
json::Value presence_record(const Person&);
json::Value member_record(const World&, const Guild&, Snowflake person);
json::Value role_records(const Guild&);
json::Value channel_records(const World&, const Guild&);                          // without threads
json::Value conversation_record(const World&, const Channel&, Snowflake viewer);  // with the other people in it
json::Value relationship_record(const World&, const Person& whose, Snowflake other);
bool is_in_thread(const Channel&, Snowflake person);
json::Value thread_record(const Channel&, Snowflake viewer);  // with "member" if the viewer is in it

json::Value guild_record(const Guild&);                                   // of the routes and of GUILD_UPDATE
json::Value joined_guild_record(World&, const Guild&, Snowflake member);  // of READY and of GUILD_CREATE

json::Value ready(World&, const Person&, std::string_view session);
json::Value ready_supplemental(World&, const Person&);

// True: the person has closed the conversation. It comes back with its next message.
bool is_closed_for(const Channel& conversation, Snowflake person);

// Whether the username, display name or nickname contains the query, ignoring case.
bool is_called(const json::Value& member_or_ban, std::string_view query);

}
