#pragma once

#include <vector>

#include "discord/model/automod_rule.h"
#include "discord/routes/route.h"

namespace discord::routes {

Route<std::vector<AutoModRule>> automod_rules(Snowflake guild);
Route<AutoModRule> save_automod_rule(Snowflake guild, const AutoModRule&);  // creates one without an id
Route<> delete_automod_rule(Snowflake guild, Snowflake rule);

Route<> clear_mention_raid(Snowflake guild);

}
