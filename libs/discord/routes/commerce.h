#pragma once

#include <vector>

#include "discord/commerce/quests.h"
#include "discord/commerce/shop.h"
#include "discord/commerce/subscriptions.h"
#include "discord/routes/route.h"

namespace discord::routes {

Route<commerce::Shop> shop();
Route<std::vector<commerce::Subscription>> subscriptions();
Route<commerce::QuestList> quests();
Route<> accept_quest(Snowflake quest, const std::optional<std::string>& traffic_metadata_sealed);
Route<> report_video_progress(Snowflake quest, double seconds);
Route<json::Value> orb_balance();

}
