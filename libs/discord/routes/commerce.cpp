#include "discord/routes/commerce.h"

#include "discord/routes/building.h"

namespace discord::routes {

Route<commerce::Shop> shop() {
  return {Get, path("/collectibles-shop?tab=home&include_bundles=true&include_dynamic_blocks=true"
                    "&variants_return_style=2&skip_num_categories=0")};
}

Route<std::vector<commerce::Subscription>> subscriptions() {
  return {Get, path("/users/@me/billing/subscriptions")};
}

Route<commerce::QuestList> quests() {
  return {Get, path("/quests/@me")};
}

Route<> accept_quest(Snowflake quest, const std::optional<std::string>& traffic_metadata_sealed) {
  constexpr int QUEST_PAGE = 11;
  return {Post, path("/quests/{}/enroll", quest),
          object({{"location", QUEST_PAGE},
                  {"is_targeted", false},
                  {"metadata_raw", nullptr},
                  {"metadata_sealed", nullptr},
                  {"traffic_metadata_raw", nullptr},
                  {"traffic_metadata_sealed", traffic_metadata_sealed}})};
}

Route<> report_video_progress(Snowflake quest, double seconds) {
  return {Post, path("/quests/{}/video-progress", quest), object({{"timestamp", seconds}})};
}

Route<json::Value> orb_balance() {
  return {Get, path("/users/@me/virtual-currency/balance")};
}

}
