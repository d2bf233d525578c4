#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "discord/commerce/boosts.h"
#include "discord/model/guild.h"

// What a server can buy with its boosts, and what it has bought.
namespace ui::boosts {

namespace sku = discord::commerce::sku;
using discord::commerce::PowerUp, discord::model::Snowflake;

// Points into the answers that it was made from, so it lasts one frame.
struct BoostCatalogue {
  const discord::model::Guild& guild;
  bool can_manage = false;
  const discord::commerce::UnlockedPowerUps* unlocked = nullptr;  // null: not loaded
  std::vector<const PowerUp*> levels{}, badge_packs{};
  std::vector<const PowerUp*> perks{};  // null stands for the one card of all badge packs
};

// Without listings, the power-ups are those that the client knows by itself.
BoostCatalogue make_catalogue(const discord::model::Guild&, bool can_manage, const discord::commerce::PowerUpListings*,
                              const discord::commerce::UnlockedPowerUps*);

const PowerUp* find_powerup(const BoostCatalogue&, Snowflake sku);
std::string_view perk_title(const PowerUp&);
std::string_view perk_description(const PowerUp&);
bool is_badge_pack(Snowflake sku);
bool has_tier3_override(const discord::model::Guild&);

struct PerkState {
  enum Kind : uint8_t { Available, Active, IncludedInLevel3, IncludedByOverride } kind = Available;
  std::optional<int64_t> ends_at{};  // Unix milliseconds

  bool is_on() const { return kind != Available; }
};
PerkState classify_powerup_sku(const BoostCatalogue&, Snowflake sku);
const PowerUp* missing_prerequisite(const BoostCatalogue&, const PowerUp&);

uint32_t total_boosts(const BoostCatalogue&);
uint32_t committed_boosts(const BoostCatalogue&);  // what the level and the perks take
uint32_t available_boosts(const BoostCatalogue&);
uint32_t cost_up_to_level(const BoostCatalogue&, size_t index);

// Empty unless perks are about to end because too few boosts stay.
std::string ending_perks_warning(const BoostCatalogue&, uint32_t persistent_boosts);

}
