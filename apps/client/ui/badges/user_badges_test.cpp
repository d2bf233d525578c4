#include <doctest/doctest.h>

#include "base/json/reader.h"
#include "ui/badges/user_badges.h"

namespace ui::badges {

TEST_CASE("badges: what isn't one is left out; a tier's picture goes first") {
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

}
