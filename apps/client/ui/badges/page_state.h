#pragma once

#include <optional>
#include <set>
#include <tuple>

#include "base/opening.h"
#include "discord/model/badge_order.h"
#include "ui/badges/user_badges.h"
#include "ui/widgets/buttons.h"

// What the files of the badge page share.
namespace ui::badges {

using discord::model::BadgeOrder;

struct BadgePage {
  enum Mode : uint8_t { Closed, Browsing, Customising } mode = Closed;
  std::optional<uint32_t> selected{};
  std::set<uint32_t> seen{};  // the new badges that were looked at

  BadgeOrder saved{};                               // as the service had it in the last frame
  std::optional<BadgeOrder> edited{};               // none: not edited
  std::optional<std::pair<uint32_t, Vec2>> menu{};  // the badge, and the menu's place
  Vec2 grabbed_at{};                                // within the tile that is dragged
  base::Opening opening{};
};

void draw_badge_detail(App&, Ui&, const Badge&);
void draw_customiser(App&, Context&, std::span<const Badge>);

inline constexpr float TILE = 48, TILE_STEP = 56;
Rect tile_at(Vec2 corner, size_t number, size_t columns);
ButtonLook framed_button();

}
