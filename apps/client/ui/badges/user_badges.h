#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "app/app.h"
#include "discord/model/badge.h"
#include "discord/model/snowflake.h"

// The badges that people collect; each has tiers.
namespace ui::badges {

using discord::model::Badge, discord::model::BadgeList, discord::model::BadgeTier;

const BadgeTier* current_tier(const Badge&);
std::string icon_url(const Badge&);  // of its tier; empty: none

const char* nitro_title(std::string_view badge_id);  // "Nitro Gold"; null: no badge of a subscription

// What they own and show; asked for when first wanted. Empty until it is there.
std::vector<const Badge*> shown_badges(App&, discord::model::Snowflake user);

}
