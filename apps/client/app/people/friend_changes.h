#pragma once

#include <string>

#include "app/app.h"
#include "backend/events/relationships.h"
#include "discord/model/snowflake.h"

// Friend requests, their answers, the end of a friendship, blocking and ignoring.
namespace app {

using discord::model::Snowflake;

// `where`: the place where the user asked for it, as the service names its places: "Friends", "Context Menu".
void change_friendship(App&, Snowflake user, bool add, const char* where);

bool is_changing_friendship(App&, Snowflake user);
bool is_ending_friendship(App&, Snowflake user);
void friend_change_done(App&, const events::FriendChangeDone&);

// By username. Nothing happens while a request to them is already being sent.
void request_friend(App&, const std::string& name);
bool is_requesting_friend(App&, const std::string& name);
void friend_request_sent(App&, const events::FriendRequestSent&);
bool has_arrived(App&, const events::FriendRequestSent&);  // also when its answer was lost

void block_user(App&, Snowflake user);
void unblock_user(App&, Snowflake user);
void set_ignored(App&, Snowflake user, bool);  // their messages are hidden here alone

}
