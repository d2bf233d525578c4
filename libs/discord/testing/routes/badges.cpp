#include <algorithm>

#include <fmt/format.h>

#include "base/json/parse.h"
#include "discord/addresses.h"
#include "discord/testing/routes.h"

namespace discord::testing {
namespace {

using json::Value;

constexpr std::string_view ANAS_BADGES = R"([
  {"badge_id": 22, "name": "Staff", "description": "Works here.", "rarity": 5, "owned": true,
   "obtained_at": "2025-03-04T10:00:00Z"},
  {"badge_id": 1, "name": "Nitro", "description": "Stay subscribed to reach the next tier.", "info_label": "7 months",
   "owned": true, "current_tier": "gold", "next_tier": "platinum", "tier_obtained_at": {"gold": "2025-09-01T10:00:00Z"},
   "progress": [{"current": 7, "floor": 6, "threshold": 12, "progress_helper_text": "5 months to Platinum"}],
   "tiers": [{"key": "bronze", "name": "Bronze", "milestone_text": "1 month", "owned": true},
             {"key": "silver", "name": "Silver", "milestone_text": "3 months", "owned": true},
             {"key": "gold", "name": "Gold", "milestone_text": "6 months", "owned": true, "rarity": 2},
             {"key": "platinum", "name": "Platinum", "milestone_text": "1 year", "rarity": 3},
             {"key": "diamond", "name": "Diamond", "milestone_text": "2 years", "rarity": 5}]},
  {"badge_id": 14, "name": "Quester", "description": "Completed a quest.", "owned": true},
  {"badge_id": 18, "name": "Early Riser", "rarity": 3, "owned": true},
  {"badge_id": 12, "name": "Booster", "description": "Boost a server to earn it.", "is_earnable": true, "rarity": 2},
  {"badge_id": 19, "name": "Night Owl", "is_earnable": true}])";

std::string picture(std::string_view name) {
  return fmt::format("{}/badges/{}.png", addresses::MEDIA, name);
}

void furnish_badges(World& world) {
  world.person_by_name("ana")->collections["profile_badges"] = {
      json::object({{"id", "staff"}, {"description", "Staff"}, {"icon", "staff"}})};
  const Value badges = *json::parse(ANAS_BADGES);
  for (Value badge : badges.items()) {
    badge.set("simple_icon_url", picture(std::to_string(*badge["badge_id"].integer())));
    Value tiers = json::list();
    for (const Value& tier : badge["tiers"].items())
      tiers.push(merged(tier, json::object({{"simple_icon_url", picture(tier["key"].text())}})));
    badge.set("tiers", std::move(tiers));
    world.person_by_name("ana")->collections["badges"].push_back(std::move(badge));
  }
}

Answer own_badges(Call& call) {
  return ok(json::object({{"badges", call.me->collections["badges"]}}));
}

Answer badges_of_other(Call& call) {
  std::vector<Value> shown = call.person(0).collections["badges"];
  std::erase_if(shown, [](const Value& badge) { return !badge["owned"].boolean() || badge["hidden"].boolean(); });
  return ok(json::object({{"badges", shown}}));
}

Answer arrange(Call& call) {
  constexpr uint64_t ALWAYS_FIRST = 22;
  const auto order = call.body["display_order"].items(), hidden = call.body["hidden_badges"].items();
  std::vector<Value>& badges = call.me->collections["badges"];
  for (Value& badge : badges) badge.set("hidden", std::ranges::count(hidden, badge["badge_id"]) > 0);
  std::ranges::stable_sort(badges, {}, [&](const Value& badge) {
    return badge["badge_id"].integer() == ALWAYS_FIRST ? -1
                                                       : std::ranges::find(order, badge["badge_id"]) - order.begin();
  });
  return ok(call.body);
}

// clang-format off
constexpr Route ROUTES[] = {
    {"GET", "/users/@me/badges", own_badges},
    {"GET", "/users/:/badges", badges_of_other},
    {"PATCH", "/users/@me/badges/settings", arrange},
};
// clang-format on

}

extern const Subject BADGES{.routes = ROUTES, .furnish = furnish_badges};

}
