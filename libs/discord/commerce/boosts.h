#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "discord/model/snowflake.h"
#include "discord/model/user.h"

// A guild's boosts, and the levels and perks that it buys with them. Entries that can't be read are left out.
namespace discord::commerce {

using model::Snowflake;

// The SKUs that have rules of their own.
namespace sku {
inline constexpr Snowflake LEVELS[] = {{1341586379779604621}, {1341586379779604622}, {1341586379779604623}};
inline constexpr Snowflake SERVER_TAG{1351706802684952639}, ROLE_STYLES{1354906318279807056},
    INVITE_LINK{1387197800336330924};
inline constexpr Snowflake CRAWLIES_PACK{1466209416931055898}, PETS_PACK{1395150519886024775},
    PLANT_PACK{1466209416922667288}, FLEX_PACK{1395150923734581339};
inline constexpr Snowflake LEADING_BETA{1493634428604252161}, BETA_WITHOUT_SETTINGS{1479204648718958665};
}

// A level or a perk.
struct PowerUp {
  Snowflake sku_id;
  std::string summary, description{};
  uint32_t boost_price = 0;
  std::optional<Snowflake> dependent_sku_id{};  // must be active first
  std::string static_image_url{};
  bool is_level = false;
};

struct PowerUpListings {
  std::vector<PowerUp> by_rising_sku;
};

struct UnlockedPowerUps {
  std::map<Snowflake, std::string> ends_at;  // by SKU; empty: it doesn't end
};

// One boost that somebody gave.
struct GuildBoost {
  Snowflake id, user_id;
  std::optional<model::User> user{};
  std::string ends_at{};
  bool ended = false;
};

struct GuildBoosts {
  std::vector<GuildBoost> list;
};

bool read(json::Reader&, PowerUpListings&);
bool read(json::Reader&, UnlockedPowerUps&);
bool read(json::Reader&, GuildBoosts&);

}
