#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "ui/boosts/catalogue.h"

// What the cards of levels and perks say.
namespace ui::boosts {

enum class CardButton : uint8_t { Enable, Configure, ViewPerk, ViewPerks, ViewPacks };

struct PerkCard {
  const PowerUp* powerup = nullptr;  // null: all badge packs
  std::string_view title{}, description{};
  std::string image{};
  std::string cost{}, status{};
  CardButton button{};
  std::string blocked_reason{};  // the button's tooltip; "Enable" is disabled by it
  bool is_on = false, is_expiring = false;
};

PerkCard powerup_card(const BoostCatalogue&, const PowerUp&);
PerkCard badge_packs_card(const BoostCatalogue&);

std::string cost_label(uint32_t cost, bool or_more = false);
std::string blocked_reason(const BoostCatalogue&, const PowerUp&);  // empty: nothing has to be enabled first

}
