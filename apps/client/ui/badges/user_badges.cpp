#include "ui/badges/user_badges.h"

#include <algorithm>
#include <optional>

#include "app/requests.h"
#include "discord/routes/profiles.h"
#include "store/users.h"

namespace ui::badges {

const BadgeTier* current_tier(const Badge& badge) {
  if (badge.current_tier.empty()) return nullptr;
  const auto tier = std::ranges::find(badge.tiers, badge.current_tier, &BadgeTier::key);
  return tier == badge.tiers.end() ? nullptr : &*tier;
}

std::string icon_url(const Badge& badge) {
  const BadgeTier* tier = current_tier(badge);
  return tier && !tier->icon.empty() ? tier->icon : badge.icon;
}

std::vector<const Badge*> shown_badges(App& app, discord::model::Snowflake user) {
  const auto list =
      app::load(app, routes::badges(store::is_me(app.store(), user) ? std::nullopt : std::optional(user)));
  std::vector<const Badge*> shown;
  if (list)
    for (const Badge& badge : list->badges)
      if (badge.owned && !badge.hidden) shown.push_back(&badge);
  return shown;
}

}
