#include "discord/routes/boosts.h"

#include "discord/routes/billing.h"
#include "discord/routes/building.h"

namespace discord::routes {

Route<commerce::PowerUpListings> powerup_listings(Snowflake guild) {
  constexpr Snowflake BOOSTS_STORE{1340102344645283891};
  return {Get, path("/store/published-listings/skus?application_id={}&guild_id={}", BOOSTS_STORE, guild)};
}

Route<commerce::UnlockedPowerUps> unlocked_powerups(Snowflake guild) {
  return {Get, path("/guilds/{}/powerups?include_ends_at=true", guild)};
}

Route<> enable_powerup(Snowflake guild, Snowflake sku) {
  return {Post, path("/guilds/{}/skus/{}", guild, sku)};
}

Route<> disable_powerup(Snowflake guild, Snowflake sku) {
  return {Delete, path("/guilds/{}/skus/{}", guild, sku)};
}

Route<commerce::GuildBoosts> guild_boosts(Snowflake guild) {
  return {Get, path("/guilds/{}/premium/subscriptions?include_ended=true", guild)};
}

// If the answer to the first try was lost, a repetition would be refused, since this very boost uses the slot already.
Route<> apply_boost(Snowflake guild, Snowflake slot) {
  const auto give = [=](const Value& slots) -> Value {
    for (const Value& one : slots.items())
      if (id_from(one["id"]) == slot && id_from(one["premium_guild_subscription"]["guild_id"]) == guild) return true;
    return object({{"user_premium_guild_subscription_slot_ids", list({slot})}});
  };
  return {Put, path("/guilds/{}/premium/subscriptions", guild), Rebase{boost_slots().path, give}};
}

}
