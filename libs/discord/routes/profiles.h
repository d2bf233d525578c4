#pragma once

#include "discord/model/badge_order.h"
#include "discord/model/profile.h"
#include "discord/model/profile_effect.h"
#include "discord/model/recent_activity.h"
#include "discord/routes/route.h"

namespace discord::routes {

Route<UserProfile> user_profile(Snowflake user, std::optional<Snowflake> guild);
Route<BadgeList> badges(std::optional<Snowflake> user);  // none: my own
Route<> arrange_badges(const BadgeOrder& before, const BadgeOrder& edited);
Route<RecentActivities> recent_activities(Snowflake user);
Route<ProfileEffect> profile_effect(Snowflake sku, std::string_view locale);
Route<json::Value> note(Snowflake user);  // {"note"}; 404 while there is none
Route<> set_note(Snowflake user, std::string_view note);

}
