#pragma once

#include "app/requests.h"
#include "discord/model/snowflake.h"
#include "discord/routes/checked_rights.h"

namespace app {

using discord::model::Snowflake;

struct MemberRole {
  Snowflake guild, user, role;
  bool has = false;
};

// Gives or takes the role. It shows at once, in the member's profile too.
void set_member_role(App&, MemberRole, routes::CheckedRights, const char* failure);

}
