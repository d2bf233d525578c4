#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

namespace json {
class Reader;
}

namespace discord::model {

namespace badge_id {
inline constexpr uint32_t NITRO = 1, BOOSTER = 12, QUESTS = 14, ORBS = 16, GIFTER = 17, STAFF = 22;
}

struct BadgeTier {
  std::string key, name;
  std::string icon;  // an address; empty: the badge's own
  std::string milestone_text;
  std::optional<std::string> obtained_at;
  uint8_t rarity = 0;
  bool owned = false;
};

struct BadgeProgress {
  double current = 0, floor = 0, threshold = 1;
  std::string helper_text;
};

// A badge that people collect, tier by tier.
struct Badge {
  uint32_t id = 0;
  std::string name, description, info_label;
  std::string icon, icon_static, icon_animated;  // addresses: the small one, and the large ones
  std::string current_tier, next_tier;           // keys
  std::vector<BadgeTier> tiers;
  std::optional<BadgeProgress> progress;
  std::string obtained_at;
  uint8_t rarity = 0;
  bool is_earnable = false, owned = false, hidden = false;
};

struct BadgeList {
  std::vector<Badge> badges;
};
bool read(json::Reader&, BadgeList&);  // what isn't a badge is left out

}
