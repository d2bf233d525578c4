/*
 * Checks the catalogue's grouping, sums, states and warnings, the cards built from it, and the
 * reading of boosters. Listings and boosts are made as JSON and parsed by the real types, so the
 * cases also cover how bad entries are dropped. Most expected numbers follow from the built-in
 * prices in catalogue.cpp and change with them.
 */
#include <doctest/doctest.h>

#include "base/json/reader.h"
#include "store/store.h"
#include "text/format/local_time.h"
#include "ui/boosts/catalogue.h"
#include "ui/boosts/history.h"
#include "ui/boosts/perk_cards.h"

namespace {

using namespace ui::boosts;
using discord::commerce::GuildBoosts, discord::commerce::PowerUpListings, discord::commerce::UnlockedPowerUps;
using discord::model::Guild, json::object;

// Makes one entry of a listing. The sku appears with a fixed price of 3, while the category and
// the image vary.
json::Value listing(Snowflake id, const char* category = "perk", const char* image = "") {
  return object({{"powerup_metadata", object({{"category_type", category}, {"static_image_url", image}})},
                 {"sku", object({{"id", id}, {"powerup_metadata", object({{"boost_price", 3}})}})}});
}

std::vector<uint64_t> skus_of(const std::vector<const PowerUp*>& powerups) {
  std::vector<uint64_t> skus;
  // The null card becomes 0, so a comparison also checks its place.
  for (const PowerUp* powerup : powerups) skus.push_back(powerup ? powerup->sku_id.value : 0);
  return skus;
}

}

TEST_CASE("listings are read one by one, and the badge packs stand as one behind the Server Tag") {
  // The bundle and the bare 5 have to be left out without failing the whole list, and the entries
  // are deliberately out of order.
  const auto listings = json::list({listing(sku::FLEX_PACK), listing(sku::ROLE_STYLES, "perk", "http://plain/a.png"),
                                    listing(sku::LEADING_BETA), listing({7}, "bundle"), 5, listing(sku::CRAWLIES_PACK),
                                    listing(sku::SERVER_TAG, "perk", "https://safe/a.png")})
                            .as<PowerUpListings>();
  REQUIRE(listings);
  const Guild guild;
  const BoostCatalogue catalogue = make_catalogue(guild, true, &*listings, nullptr);
  CHECK(skus_of(catalogue.perks) ==
        std::vector<uint64_t>{sku::LEADING_BETA.value, sku::SERVER_TAG.value, 0, sku::ROLE_STYLES.value});
  // The Flex pack is listed first, yet the packs follow the order of BADGE_PACKS.
  CHECK(skus_of(catalogue.badge_packs) == std::vector{sku::CRAWLIES_PACK.value, sku::FLEX_PACK.value});
  CHECK(find_powerup(catalogue, sku::SERVER_TAG)->static_image_url == "https://safe/a.png");
  // An image with a plain http address is dropped, while the https one above is kept.
  CHECK(find_powerup(catalogue, sku::ROLE_STYLES)->static_image_url.empty());
  // No levels are listed, so this comes from the table of tiers: index 1 is tier 2, which takes 7.
  CHECK(cost_up_to_level(catalogue, 1) == 7);
}

TEST_CASE("spent boosts are those of the level and of the perks that aren't included") {
  using Features = std::vector<std::string>;
  const UnlockedPowerUps unlocked{{{sku::LEVELS[0], ""}, {sku::SERVER_TAG, ""}, {sku::CRAWLIES_PACK, ""}}};
  const struct {
    Guild guild;
    uint32_t spent, available;
  } cases[] = {
      {{.premium_tier = 1, .premium_subscription_count = 9}, 7, 2},
      {{.premium_subscription_count = 14}, 19, 0},
      {{.premium_tier = 2,
        .premium_subscription_count = 12,
        .boost_features = Features{"GUILD_TAGS", "GUILD_TAGS_BADGE_PACK_FLEX", "GUILD_TAGS"}},
       15,
       0},
      {{.premium_tier = 3, .premium_subscription_count = 4, .features = {"PREMIUM_TIER_3_OVERRIDE"}}, 0, 4},
  };
  // The second guild has no tier, but its 14 boosts count as level 3: 14 + 3 + 2 = 19, more than
  // it has, so 0 are left. The third has its own features, so the unlocked list is ignored: 7 + 3
  // + 5 = 15, with the repeated tag counted once. The override makes everything free for the
  // fourth.
  for (const auto& [guild, spent, available] : cases) {
    const BoostCatalogue catalogue = make_catalogue(guild, true, nullptr, &unlocked);
    CHECK(committed_boosts(catalogue) == spent);
    CHECK(available_boosts(catalogue) == available);
  }
}

TEST_CASE("the tier tells the levels until the unlocked list is there, and level 3 includes the invite link") {
  const Guild guild{.premium_tier = 3};
  const UnlockedPowerUps none;
  CHECK(classify_powerup_sku(make_catalogue(guild, true, nullptr, nullptr), sku::LEVELS[2]).is_on());
  const BoostCatalogue loaded = make_catalogue(guild, true, nullptr, &none);
  // The same guild with a list that is loaded but empty: now the list counts and the tier doesn't.
  CHECK_FALSE(classify_powerup_sku(loaded, sku::LEVELS[2]).is_on());
  // Made by hand, because the built-in list has no invite link.
  const PerkCard link = powerup_card(loaded, {.sku_id = sku::INVITE_LINK, .summary = "Link", .boost_price = 5});
  CHECK(link.status == "Included in Level 3");
  CHECK(link.cost.empty());
  // The second level needs the first, which the empty list shows as off despite tier 3.
  CHECK(powerup_card(loaded, *loaded.levels[1]).blocked_reason == "You need to activate Level 1 first.");
}

TEST_CASE("perks that end are named while too few boosts stay") {
  const Guild guild{.premium_tier = 0};
  const std::string end = "2030-04-07T12:00:00Z";
  const UnlockedPowerUps unlocked{{{sku::SERVER_TAG, end}, {sku::PETS_PACK, end}}};
  const BoostCatalogue catalogue = make_catalogue(guild, true, nullptr, &unlocked);
  // The tag and the pack take 3 + 3 = 6, one more than the 5 that stay. Both end at the same time,
  // so the titles are in alphabetical order.
  CHECK(ending_perks_warning(catalogue, 5) ==
        "This server needs 1 more Boost to keep these perks: Pets Badge Pack, Server Tag");
  CHECK(ending_perks_warning(catalogue, 6).empty());
  CHECK(badge_packs_card(catalogue).cost == "3 Boosts");
  // Noon in UTC is the 7th or 8th of April in every time zone, so the date starts with 0 whether
  // the day or the month comes first.
  CHECK(badge_packs_card(catalogue).status.starts_with("Expires 0"));
  // With no pack unlocked, the card shows the lowest price, that of the Crawlies pack.
  CHECK(badge_packs_card(make_catalogue(guild, true, nullptr, nullptr)).cost == "2+ Boosts");
}

TEST_CASE("a boost is dated by its start, by the warning three days before its end, or by its end") {
  constexpr int64_t DAY = 86'400'000, NOW = 20'000 * DAY;
  // Start and end are given in days from NOW. The start is carried by the id alone, as a snowflake
  // contains its time.
  const auto boost = [](int user, int64_t started, std::optional<int64_t> end) {
    return object({{"id", discord::model::snowflake_at(NOW + started * DAY)},
                   {"user_id", user},
                   {"ends_at", end ? format::timestamp_of(NOW + *end * DAY) : ""}});
  };
  const auto boosts = json::list({boost(1, -9, {}), boost(2, -30, 2), object({}), boost(3, -30, -2), boost(4, -5, 20)})
                          .as<GuildBoosts>();
  const BoostHistory history = read_boosters(boosts->list, store::Store(), NOW);
  std::vector<std::pair<Booster::State, int64_t>> told;
  for (const Booster& booster : history.boosters) told.emplace_back(booster.state, (booster.time - NOW) / DAY);
  // Newest first. User 2's boost ends in 2 days, so its warning dates from 3 days before that,
  // which is yesterday. User 3's ended 2 days ago. Users 4 and 1 are dated by their starts, as an
  // end in 20 days isn't soon. The empty object is gone.
  CHECK(told ==
        decltype(told){{Booster::EndingSoon, -1}, {Booster::Ended, -2}, {Booster::Active, -5}, {Booster::Active, -9}});
  // Only user 1's boost has no end; the one that ends in 20 days doesn't count as lasting.
  CHECK(history.persistent_boosts == 1);
  CHECK(history.boosters[0].user.username == "Unknown User");
}
