#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "app/navigation.h"
#include "app/pages.h"
#include "discord/commerce/quests.h"
#include "discord/commerce/subscriptions.h"

// Data of the Nitro, Shop and Quests pages that isn't just the answer of a route. The load functions are called in
// every frame that shows the data.
namespace app {

inline constexpr uint8_t NITRO_SUBSCRIPTION = 1;  // a subscription's type

Loaded<std::vector<discord::commerce::Subscription>> load_subscriptions(App&);
Loaded<discord::commerce::QuestList> load_quests(App&);  // if a reload is refused, the old ones stay
std::optional<uint64_t> load_orb_balance(App&);          // none while it is unknown

void home_page_opened(App&, HomePage);  // asks anew for quests and orbs, which also change elsewhere
void reload_quests(App&);               // and the orbs; the old ones stay meanwhile
void accept_quest(App&, Snowflake quest);
bool is_accepting_quest(App&, Snowflake quest);

}
