#pragma once

#include <cstdint>
#include <optional>
#include <set>
#include <vector>

#include "app/navigation.h"
#include "discord/api/error.h"
#include "discord/commerce/quests.h"
#include "discord/commerce/shop.h"
#include "discord/commerce/subscriptions.h"

// What the Nitro, Shop and Quests pages show, and how it gets here.
namespace app {

inline constexpr uint8_t NITRO_SUBSCRIPTION = 1;  // a subscription's type

// What the service has answered so far. None: it is on its way, or was never asked for.
struct HomePageAnswers {
  std::optional<ApiResult<std::vector<discord::commerce::Subscription>>> subscriptions;
  std::optional<ApiResult<discord::commerce::Shop>> shop;
  std::optional<ApiResult<discord::commerce::QuestList>> quests;
  std::optional<uint64_t> orbs;
  std::set<Snowflake> quests_being_accepted;
};

void load_home_page(App&, HomePage);  // what is missing or has failed; quests always, since they move on elsewhere
void reload_quests(App&);             // the old list stays meanwhile
void accept_quest(App&, Snowflake quest);

}
