#pragma once

#include "discord/routes/route.h"

namespace discord::routes {

// Sends a friend request or accepts one. The service wants `confirm_stranger` for people with whom the user shares
// nothing.
Route<> add_friend(Snowflake user, bool confirm_stranger);

Route<> add_friend_by_name(std::string_view name);
Route<> set_friend_nickname(Snowflake user, std::string_view nickname);
Route<> block(Snowflake user);
Route<> remove_relationship(Snowflake user);  // a friendship, a request or a block
Route<> set_ignored(Snowflake user, bool ignored);

}
