#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "app/app.h"
#include "discord/model/snowflake.h"

namespace json {
class Reader;
}

// The badges that people collect; each has tiers.
namespace ui::badges {

struct Tier {
  std::string key, name;
  std::string icon;  // an address; empty: the badge's own
};

struct Badge {
  uint32_t id = 0;
  std::string name, info_label;
  std::string icon;
  std::string current_tier;  // its key
  std::vector<Tier> tiers;
  bool owned = false, hidden = false;
};

struct BadgeList {
  std::vector<Badge> badges;
};
bool read(json::Reader&, BadgeList&);  // what isn't a badge is left out

const Tier* current_tier(const Badge&);
std::string icon_url(const Badge&);  // of its tier; empty: none

// What they own and show; asked for when first wanted. Empty until it is there.
std::vector<const Badge*> shown_badges(App&, discord::model::Snowflake user);

}
