#pragma once

#include <string>
#include <vector>

#include "app/app.h"
#include "discord/model/badge.h"
#include "discord/model/snowflake.h"

// The badges that people collect; each has tiers.
namespace ui::badges {

using discord::model::Badge, discord::model::BadgeList, discord::model::BadgeTier;

const BadgeTier* current_tier(const Badge&);
std::string icon_url(const Badge&);  // of its tier; empty: none

// What they own and show; asked for when first wanted. Empty until it is there.
std::vector<const Badge*> shown_badges(App&, discord::model::Snowflake user);

}
