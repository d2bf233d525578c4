// Boosts, levels and perks. The furnished kitchen has 4 boosts, of which its tag takes 3; the workshop is at level 2,
// and is about to lose a perk.
#include "discord/commerce/boosts.h"

#include <algorithm>

#include "discord/testing/edits.h"
#include "discord/testing/furniture.h"
#include "discord/testing/records.h"
#include "discord/testing/routes.h"

namespace discord::testing {
namespace {

namespace sku = commerce::sku;
using json::object, json::list, json::Value;
using enum Permission;

constexpr int64_t DAY = 24 * 3600;
constexpr char GIVEN[] = "boosts", UNLOCKED[] = "powerups";

struct Listing {
  Snowflake sku;
  const char* title;
  uint64_t price;
  std::optional<Snowflake> needs{};
  std::string_view feature{};  // none: it is a level
  const char* description = "";
};
constexpr Listing LISTINGS[] = {
    {sku::LEVELS[0], "Level 1", 2},
    {sku::LEVELS[1], "Level 2", 5, sku::LEVELS[0]},
    {sku::LEVELS[2], "Level 3", 7, sku::LEVELS[1]},
    {sku::SERVER_TAG, "Server Tag", 3, {}, "GUILD_TAGS", "Let your members wear your server beside their names."},
    {sku::ROLE_STYLES, "Enhanced Role Styles", 3, {}, "ENHANCED_ROLE_COLORS", "Give roles colours that flow."},
    {sku::INVITE_LINK, "Custom Invite Link", 5, {}, "VANITY_URL", "An invite link that people can remember."},
    {sku::PETS_PACK, "Pets Badge Pack", 3, sku::SERVER_TAG, "GUILD_TAGS_BADGE_PACK_PETS"},
    {sku::FLEX_PACK, "Flex Badge Pack", 5, sku::SERVER_TAG, "GUILD_TAGS_BADGE_PACK_FLEX"},
    {sku::PLANT_PACK, "Plant Badge Pack", 3, sku::SERVER_TAG, "GUILD_TAGS_BADGE_PACK_PLANT"},
    {sku::CRAWLIES_PACK, "Creepy Crawlies Badge Pack", 2, sku::SERVER_TAG, "GUILD_TAGS_BADGE_PACK_CREEPY_CRAWLIES"},
};

const Listing& listing_of(Snowflake id) {
  const auto found = std::ranges::find(LISTINGS, id, &Listing::sku);
  if (found == std::end(LISTINGS)) refuse(404, "Unknown SKU", 10027);
  return *found;
}

bool is_unlocked(Guild& guild, Snowflake id) {
  return std::ranges::any_of(guild.collections[UNLOCKED],
                             [id](const Value& one) { return id_of(one["sku_id"]) == id; });
}

bool can_afford(Guild& guild, const Listing& wanted) {
  uint64_t needed = wanted.price;
  for (const Listing& listing : LISTINGS) needed += is_unlocked(guild, listing.sku) ? listing.price : 0;
  return needed <= guild.record["premium_subscription_count"].integer();
}

void set_unlocked(Guild& guild, const Listing& listing, bool is_on, const Value& ends_at = {}) {
  auto& unlocked = guild.collections[UNLOCKED];
  std::erase_if(unlocked, [&](const Value& one) { return id_of(one["sku_id"]) == listing.sku; });
  if (is_on) unlocked.push_back(object({{"id", new_id()}, {"sku_id", listing.sku}, {"ends_at", ends_at}}));
  if (listing.feature.empty())
    return guild.record.set("premium_tier",
                            std::ranges::count_if(sku::LEVELS, [&](Snowflake id) { return is_unlocked(guild, id); }));
  Value features = list();
  for (const Value& feature : guild.record["features"].items())
    if (feature.text() != listing.feature) features.push(feature);
  if (is_on) features.push(listing.feature);
  guild.record.set("features", features);
}

void add_boost(Guild& guild, const Person& giver, Snowflake id, const Value& ends_at = {}, bool has_ended = false) {
  guild.collections[GIVEN].push_back(object({{"id", id},
                                             {"guild_id", guild.id},
                                             {"user_id", giver.id},
                                             {"user", user_record(giver)},
                                             {"ends_at", ends_at},
                                             {"ended", has_ended}}));
  const uint64_t before = guild.record["premium_subscription_count"].integer().value_or(0);
  guild.record.set("premium_subscription_count", before + !has_ended);
}

Answer list_listings(Call&) {
  Value all = list();
  for (const Listing& listing : LISTINGS) {
    const Value of_sku = object({{"boost_price", listing.price}});
    all.push(object(
        {{"summary", listing.title},
         {"description", listing.description},
         {"powerup_metadata", object({{"category_type", listing.feature.empty() ? "level" : "perk"}})},
         {"sku", object({{"id", listing.sku}, {"dependent_sku_id", listing.needs}, {"powerup_metadata", of_sku}})}}));
  }
  return ok(all);
}

template <const char* NAME> Answer kept(Call& call) {
  return ok(call.guild().collections[NAME]);
}

Answer enable(Call& call) {
  Guild& guild = call.guild(MANAGE_GUILD);
  const Listing& listing = listing_of(call.id(1));
  if (is_unlocked(guild, listing.sku)) return error(400, "This perk is enabled already.");
  if (listing.needs && !is_unlocked(guild, *listing.needs)) return error(400, "Another perk must be enabled first.");
  if (!can_afford(guild, listing)) return error(400, "This server doesn't have enough boosts.");
  set_unlocked(guild, listing, true);
  tell_guild_changed(call.world, guild);
  return done();
}

Answer disable(Call& call) {
  Guild& guild = call.guild(MANAGE_GUILD);
  const Listing& listing = listing_of(call.id(1));
  if (!is_unlocked(guild, listing.sku)) return error(400, "This perk isn't enabled.");
  set_unlocked(guild, listing, false);
  tell_guild_changed(call.world, guild);
  return done();
}

Value& unused_slot(Call& call, const Value& id) {
  for (Value& slot : call.me->collections["boost_slots"])
    if (slot["id"] == id && slot["premium_guild_subscription"].is_null()) return slot;
  refuse(400, "This boost is in use.");
}

Answer apply(Call& call) {
  Guild& guild = call.guild();
  for (const Value& id : call.body["user_premium_guild_subscription_slot_ids"].items()) {
    Value& slot = unused_slot(call, id);
    add_boost(guild, *call.me, new_id());
    slot.set("premium_guild_subscription", guild.collections[GIVEN].back());
    slot.set("cooldown_ends_at", timestamp(7 * DAY));
  }
  for (const Snowflake level : sku::LEVELS) {
    if (is_unlocked(guild, level)) continue;
    if (!can_afford(guild, listing_of(level))) break;
    set_unlocked(guild, listing_of(level), true);
  }
  tell_guild_changed(call.world, guild);
  return ok(guild.collections[GIVEN]);
}

Snowflake id_of_days_ago(int64_t days) {
  return model::snowflake_at(model::created_ms(new_id()) - days * DAY * 1000);
}

void furnish_boosts(World& world) {
  const auto person = [&](const char* name) -> const Person& { return *world.person_by_name(name); };
  Guild &kitchen = world.guilds.at(KITCHEN), &workshop = world.guilds.at(WORKSHOP);
  add_boost(kitchen, person("cleo"), id_of_days_ago(1));
  add_boost(kitchen, person("ana"), id_of_days_ago(3));
  add_boost(kitchen, person("dan"), id_of_days_ago(26));
  add_boost(kitchen, person("cleo"), id_of_days_ago(48));
  add_boost(kitchen, person("eve"), id_of_days_ago(70), timestamp(-9 * DAY), true);
  kitchen.collections[UNLOCKED] = {object({{"id", new_id()}, {"sku_id", sku::SERVER_TAG}, {"ends_at", nullptr}})};

  add_role(world, workshop,
           object({{"name", "Server Booster"},
                   {"color", 0xF47FFF},
                   {"managed", true},
                   {"tags", object({{"premium_subscriber", nullptr}})}}));
  const Value soon = timestamp(2 * DAY);
  for (int64_t month = 0; month < 9; ++month) add_boost(workshop, person("ana"), id_of_days_ago(30 * month));
  add_boost(workshop, person("finn"), id_of_days_ago(28), soon);
  set_unlocked(workshop, listing_of(sku::LEVELS[0]), true);
  set_unlocked(workshop, listing_of(sku::LEVELS[1]), true);
  workshop.collections[UNLOCKED].push_back(object({{"id", new_id()}, {"sku_id", sku::ROLE_STYLES}, {"ends_at", soon}}));
}

// clang-format off
constexpr Route ROUTES[] = {
    {"GET", "/store/published-listings/skus", list_listings},
    {"GET", "/guilds/:/powerups", kept<UNLOCKED>},
    {"POST", "/guilds/:/skus/:", enable},
    {"DELETE", "/guilds/:/skus/:", disable},
    {"GET", "/guilds/:/premium/subscriptions", kept<GIVEN>},
    {"PUT", "/guilds/:/premium/subscriptions", apply},
};
// clang-format on

}

extern const Subject BOOSTS{.routes = ROUTES, .furnish = furnish_boosts};

}
