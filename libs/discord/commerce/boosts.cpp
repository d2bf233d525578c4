#include "discord/commerce/boosts.h"

#include <algorithm>

#include "discord/model/lenient.h"

namespace discord::commerce {
namespace {

using json::Value, model::id_from, model::taken;

std::optional<PowerUp> read_powerup(const Value& listing) {
  const Value &of_listing = listing["powerup_metadata"], &of_sku = listing["sku"]["powerup_metadata"];
  const std::string_view category = of_listing["category_type"].text();
  const auto id = id_from(listing["sku"]["id"]);
  if (!id || of_sku.kind() != json::Kind::Object || (category != "level" && category != "perk")) return {};
  std::string_view image = of_listing["static_image_url"].text();
  if (image.empty()) image = of_sku["static_image_url"].text();
  return PowerUp{.sku_id = *id,
                 .summary = std::string(listing["summary"].text()),
                 .description = std::string(listing["description"].text()),
                 .boost_price = taken<uint32_t>(of_sku["boost_price"]).value_or(0),
                 .dependent_sku_id = id_from(listing["sku"]["dependent_sku_id"]),
                 .static_image_url = std::string(image.starts_with("https://") ? image : ""),
                 .is_level = category == "level"};
}

std::optional<GuildBoost> read_boost(const Value& subscription) {
  auto giver = id_from(subscription["user_id"]);
  if (!giver) giver = id_from(subscription["user"]["id"]);
  if (!giver) return {};
  auto user = taken<model::User>(subscription["user"]);
  if (user && !user->id.value) user.reset();
  return GuildBoost{.id = id_from(subscription["id"]).value_or(Snowflake{}),
                    .user_id = *giver,
                    .user = std::move(user),
                    .ends_at = std::string(subscription["ends_at"].text()),
                    .ended = subscription["ended"].boolean()};
}

}

bool read(json::Reader& reader, PowerUpListings& listings) {
  std::vector<Value> entries;
  if (!read(reader, entries)) return false;
  for (const Value& entry : entries)
    if (auto powerup = read_powerup(entry)) listings.by_rising_sku.push_back(std::move(*powerup));
  std::ranges::stable_sort(listings.by_rising_sku, {}, &PowerUp::sku_id);
  return true;
}

bool read(json::Reader& reader, UnlockedPowerUps& unlocked) {
  std::vector<Value> entries;
  if (!read(reader, entries)) return false;
  for (const Value& entry : entries)
    if (const auto id = id_from(entry["sku_id"])) unlocked.ends_at[*id] = entry["ends_at"].text();
  return true;
}

bool read(json::Reader& reader, GuildBoosts& boosts) {
  std::vector<Value> entries;
  if (!read(reader, entries)) return false;
  for (const Value& entry : entries)
    if (auto boost = read_boost(entry)) boosts.list.push_back(std::move(*boost));
  return true;
}

}
