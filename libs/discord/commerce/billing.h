#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "base/json/table.h"
#include "discord/model/snowflake.h"

// What the user has paid for, and gifts.
namespace discord::commerce {

using model::Snowflake;

struct Payment {
  std::string description, created_at, currency;
  uint64_t amount = 0;  // in the smallest unit of the currency
  uint8_t status = 0;   // 0 pending, 1 completed, 2 failed, 3 reversed, 4 refunded, 5 cancelled
  static const json::Table table;
};

uint32_t decimals_of(std::string_view currency);  // payments don't contain them

struct AppliedBoost {
  Snowflake guild_id;
  static const json::Table table;
};

struct BoostSlot {
  Snowflake id;
  std::optional<AppliedBoost> premium_guild_subscription;  // none: unused
  std::string cooldown_ends_at;
  bool canceled = false;
  static const json::Table table;
};

struct Named {
  std::string name;
  static const json::Table table;
};

struct StoreListing {
  Named sku;
  static const json::Table table;
};

// A gift that was bought, and not given to anybody yet.
struct Gift {
  Named sku, subscription_plan;
  static const json::Table table;
};

struct GiftCode {
  StoreListing store_listing;
  Named subscription_plan;
  std::string expires_at;
  uint32_t uses = 0, max_uses = 1;
  bool redeemed = false;  // by this user
  static const json::Table table;
};

}
