#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace json {
class Reader;
}

namespace discord::model {

struct BadgeTier {
  std::string key, name;
  std::string icon;  // an address; empty: the badge's own
};

// One that people collect; each has tiers.
struct Badge {
  uint32_t id = 0;
  std::string name, info_label;
  std::string icon;
  std::string current_tier;  // its key
  std::vector<BadgeTier> tiers;
  bool owned = false, hidden = false;
};

struct BadgeList {
  std::vector<Badge> badges;
};
bool read(json::Reader&, BadgeList&);  // what isn't a badge is left out

}
