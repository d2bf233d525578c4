#pragma once

#include <span>
#include <string>

#include "discord/model/permissions.h"

namespace discord::model {

// Channels with the same viewers share a member list. Its id is "everyone", or a hash of the overwrites that decide who
// can view the channel.
std::string member_list_id(Snowflake guild, Permissions everyone, std::span<const PermissionOverwrite>);

}
