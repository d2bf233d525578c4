#pragma once

#include <functional>
#include <string_view>
#include <vector>

#include "discord/testing/world.h"

// Changes of the test server's world. Each sends its dispatches, but checks no permission: for routes, and for tests
// that arrange their scene. `fields` are those of the wire. Fields that are left out get a default, even the id.
namespace discord::testing {

void change_user(World&, Person&, const json::Value& fields);  // and all copies of their record

Guild& add_guild(World&, const json::Value& fields);  // with @everyone and no member yet
void tell_guild_changed(World&, const Guild&);
void remove_guild(World&, Guild&);

Snowflake add_role(World&, Guild&, const json::Value& fields);  // without a position: just above @everyone
void change_role(World&, Guild&, Snowflake role, const json::Value& fields);

void add_member(World&, Guild&, Snowflake person, const std::vector<Snowflake>& roles = {});
void change_member(World&, Guild&, Snowflake person, const json::Value& fields);
void remove_member(World&, Guild&, Snowflake person);

Channel& add_channel(World&, Guild&, const json::Value& fields);
void change_channel(World&, Channel&, const json::Value& fields);
void remove_channel(World&, Channel&);
void close_conversation(World&, Channel&, Snowflake person);  // until its next message
void open_conversation(World&, Channel&, Snowflake person);
void leave_group(World&, Channel& group, Snowflake person);
void join_thread(World&, Channel& thread, Snowflake person);  // as by writing in it or being mentioned there
void leave_thread(World&, Channel& thread, Snowflake person);

json::Value keep_message(World&, Channel&, Person& author, const json::Value& fields);  // notifies nobody yet
json::Value post_message(World&, Channel&, Person& author, const json::Value& fields);
// Returns their ids. Nobody is notified yet.
json::Value remove_messages(World&, Channel&, const std::function<bool(const json::Value&)>& which);

}
