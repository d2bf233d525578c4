#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "app/app.h"
#include "discord/model/badge.h"
#include "discord/model/snowflake.h"

// The badges that people collect; each has tiers.
namespace ui::badges {

using discord::model::Badge, discord::model::BadgeList, discord::model::BadgeTier;

using discord::model::BadgeProgress;
namespace badge_id = discord::model::badge_id;

const Badge* find_badge(std::span<const Badge>, uint32_t id);
const BadgeTier* find_tier(const Badge&, std::string_view key);
const BadgeTier* current_tier(const Badge&);
const BadgeTier* tier_in_view(const Badge&);  // the current one, or of a badge not owned yet the next; else the first

std::string badge_title(const Badge&);     // "Nitro Gold"
std::string icon_url(const Badge&);        // of its tier; empty: none
std::string large_icon_url(const Badge&);  // animated, if the user allows it

const char* nitro_title(std::string_view badge_id);  // "Nitro Gold"; null: no badge of a subscription

// The badges that the user owns and shows. The first call requests them; until they are loaded, there are none.
std::vector<const Badge*> shown_badges(App&, discord::model::Snowflake user);

}
