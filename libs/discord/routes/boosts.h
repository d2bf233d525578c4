#pragma once

#include "discord/commerce/boosts.h"
#include "discord/routes/route.h"

namespace discord::routes {

Route<commerce::PowerUpListings> powerup_listings(Snowflake guild);
Route<commerce::UnlockedPowerUps> unlocked_powerups(Snowflake guild);
Route<> enable_powerup(Snowflake guild, Snowflake sku);
Route<> disable_powerup(Snowflake guild, Snowflake sku);

Route<commerce::GuildBoosts> guild_boosts(Snowflake guild);  // those that have ended too
Route<> apply_boost(Snowflake guild, Snowflake slot);

}
