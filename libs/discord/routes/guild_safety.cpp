#include "discord/routes/guild_safety.h"

#include <algorithm>

#include "discord/model/guild_features.h"
#include "discord/model/lenient.h"
#include "discord/model/type_numbers.h"
#include "discord/routes/building.h"

namespace discord::routes {

Route<Value> set_mfa_level(Snowflake guild, uint8_t level) {
  return {Post, path("/guilds/{}/mfa", guild), object({{"level", level}})};
}

Route<Value> enable_community(Snowflake guild, const GuildSettings& seen, const CommunityBasics& basics) {
  const auto body_on = [=](const Value& newest) {
    GuildSettings community = taken<GuildSettings>(newest).value_or(seen);
    set_feature(community, feature::COMMUNITY, true);
    Value body = object({{"features", community.features},
                         {"rules_channel_id", basics.rules_channel},
                         {"public_updates_channel_id", basics.updates_channel},
                         {"verification_level", std::max(community.verification_level, VERIFIED_EMAIL_LEVEL)},
                         {"explicit_content_filter", FILTER_ALL_MEMBERS}});
    if (basics.notifies_only_of_mentions) body.set("default_message_notifications", notification_level::ONLY_MENTIONS);
    return body;
  };
  return {Patch, path("/guilds/{}", guild), Rebase{path("/guilds/{}", guild).text, body_on}};
}

}
