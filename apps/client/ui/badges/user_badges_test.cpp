/*
 * Checks the rules behind the badges without a screen or server: titles from subscription ids,
 * reading a list with faulty entries, the order's hiding and dropping, and the tiers of the
 * client's own badge.
 */
#include <doctest/doctest.h>

#include "base/json/parse.h"
#include "base/json/reader.h"
#include "discord/model/badge_order.h"
#include "ui/badges/badge_card.h"
#include "ui/badges/user_badges.h"

namespace ui::badges {

TEST_CASE("badges: a subscription's title follows its months") {
  // 24 and 72 sit exactly on a limit and belong to the title above it. An empty title stands for
  // null.
  const std::pair<const char*, std::string_view> CASES[] = {{"premium", "Nitro"},
                                                            {"premium_tenure_0", "Nitro Bronze"},
                                                            {"premium_tenure_24_month", "Nitro Diamond"},
                                                            {"premium_tenure_72_month", "Nitro Opal"},
                                                            {"premium_tenure_x", ""},
                                                            {"premium_guild", ""}};
  for (const auto& [id, title] : CASES) CHECK((nitro_title(id) ? nitro_title(id) : "") == title);
}

TEST_CASE("badges: what isn't one is left out; a tier's picture goes first") {
  // The first four entries lack a usable id and are dropped without spoiling the rest. Badge 2
  // takes its tier's picture over its own; badge 3 names a tier it doesn't have, so it has no
  // current tier and keeps its own picture.
  const auto list = json::parse_as<BadgeList>(R"({"badges": [
    {"name": "no id"}, {"badge_id": -1}, {"badge_id": 1.5}, 7,
    {"badge_id": 2, "simple_icon_raster_url": "", "simple_icon_url": "plain", "current_tier": "gold", "owned": true,
     "tiers": [{"key": "gold", "name": "Gold", "simple_icon_url": "golden"}, {"key": "iron"}]},
    {"badge_id": 3, "simple_icon_url": "plain", "current_tier": "lost"}]})");
  REQUIRE(list);
  REQUIRE(list->badges.size() == 2);
  CHECK(icon_url(list->badges[0]) == "golden");
  CHECK(current_tier(list->badges[0])->name == "Gold");
  CHECK(icon_url(list->badges[1]) == "plain");
  CHECK_FALSE(current_tier(list->badges[1]));
}

TEST_CASE("badges: one that is hidden and shown again keeps its place") {
  using Ids = std::vector<uint32_t>;
  discord::model::BadgeOrder order{.ids = {5, 7, 9}};
  const auto before = order;
  order.toggle_hidden(7);
  CHECK(order.shown_ids() == Ids{5, 9});
  CHECK(order.hidden_ids() == Ids{7});
  order.toggle_hidden(7);
  CHECK(order == before);

  // Places count shown badges only: with 5 hidden, 7 is at 0 and 9 at 1, so the first drop changes
  // nothing. The second really moves 9, and then the shown ones come first and the hidden 5 last.
  order.toggle_hidden(5);
  order.drop(9, 1);
  CHECK(order.ids == Ids{5, 7, 9});  // it was dropped where it had been
  order.drop(9, 0);
  CHECK(order.ids == Ids{9, 7, 5});
}

TEST_CASE("client badge: the first ones keep their names, the others rise with time") {
  // The first three rows are over 1200 days old at LATER, well past Legend's 365, so there the
  // starting time decides and not the age. One second separates the first two. From LATER on, age
  // counts, with 30 days already Regular and 29 not; a start in the future gives the lowest tier.
  constexpr int64_t DAY = 24 * 60 * 60, LATER = 1900000000;
  const struct {
    int64_t since, now;
    std::string_view tier;
  } cases[] = {{1796169599, LATER, "Pioneer"},       {1796169600, LATER, "True Supporter"},
               {1796774400, LATER, "Early Adopter"}, {LATER, LATER + 29 * DAY, "Newcomer"},
               {LATER, LATER + 30 * DAY, "Regular"}, {LATER, LATER + 182 * DAY, "Veteran"},
               {LATER, LATER + 365 * DAY, "Legend"}, {LATER, LATER - DAY, "Newcomer"}};
  for (const auto& [since, now, tier] : cases) CHECK(client_tier(since, now) == tier);
}

}
