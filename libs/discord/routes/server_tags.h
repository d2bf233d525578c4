#pragma once

#include "discord/model/tag_settings.h"
#include "discord/routes/route.h"

namespace discord::routes {

Route<ManagedProfile> managed_profile(Snowflake guild);
Route<ManagedProfile> change_tag_settings(Snowflake guild, const TagSettings& before, const TagSettings& after);

}
