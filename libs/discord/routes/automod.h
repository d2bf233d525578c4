#pragma once

#include <vector>

#include "discord/model/automod_rule.h"
#include "discord/routes/route.h"

namespace discord::routes {

Route<std::vector<AutoModRule>> automod_rules(Snowflake guild);
Route<AutoModRule> create_automod_rule(Snowflake guild, const AutoModRule&);
Route<AutoModRule> change_automod_rule(Snowflake guild, const AutoModRule& before, const AutoModRule& after);
Route<> delete_automod_rule(Snowflake guild, Snowflake rule);

Route<> clear_mention_raid(Snowflake guild);

}
