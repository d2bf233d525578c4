#include "discord/routes/profiles.h"

#include "discord/model/lenient.h"
#include "discord/routes/building.h"

namespace discord::routes {

Route<UserProfile> user_profile(Snowflake user, std::optional<Snowflake> guild) {
  return {Get, path("/users/{}/profile?with_mutual_guilds=true&with_mutual_friends=true&with_mutual_friends_count=true"
                    "&guild_id={}",
                    user, guild)};
}

Route<BadgeList> badges(std::optional<Snowflake> user) {
  return {Get, path("/users/{}/badges", user_or_me(user))};
}

Route<> arrange_badges(const BadgeOrder& before, const BadgeOrder& edited) {
  const auto body_on = [=](const Value& newest) {
    const auto now = taken<BadgeList>(newest);
    const BadgeOrder order = now ? merged(before, edited, BadgeOrder::of(now->badges)) : edited;
    return object({{"display_order", order.shown_ids()}, {"hidden_badges", order.hidden_ids()}});
  };
  return {Patch, path("/users/@me/badges/settings"), Rebase{badges({}).path, body_on}};
}

Route<RecentActivities> recent_activities(Snowflake user) {
  return {Get, path("/content-inventory/users/{}/outbox", user)};
}

Route<ProfileEffect> profile_effect(Snowflake sku, std::string_view locale) {
  return {Get, path("/collectibles-products/{}?locale={}", sku, locale)};
}

Route<json::Value> note(Snowflake user) {
  return {Get, path("/users/@me/notes/{}", user)};
}

Route<> set_note(Snowflake user, std::string_view note) {
  return {Put, path("/users/@me/notes/{}", user), object({{"note", note}})};
}

}
