/*
 * Looks up badges and their tiers, chooses the title and picture to show, and lists what a user
 * displays. The tier lookups all go through one search by key, and titles and pictures fall back
 * on the badge's own when the tier is absent or lacks them. Pointers returned here lead into the
 * caller's badge or the loaded list and last no longer than those.
 */
#include "ui/badges/user_badges.h"

#include <algorithm>
#include <charconv>
#include <optional>

#include "app/pages.h"
#include "discord/routes/profiles.h"
#include "media/image_addresses.h"
#include "store/users.h"

namespace ui::badges {

const Badge* find_badge(std::span<const Badge> badges, uint32_t id) {
  const auto badge = std::ranges::find(badges, id, &Badge::id);
  return badge == badges.end() ? nullptr : &*badge;
}

const BadgeTier* find_tier(const Badge& badge, std::string_view key) {
  const auto tier = std::ranges::find(badge.tiers, key, &BadgeTier::key);
  // An empty key finds nothing, even if some tier has an empty key too.
  return key.empty() || tier == badge.tiers.end() ? nullptr : &*tier;
}

const BadgeTier* current_tier(const Badge& badge) {
  return find_tier(badge, badge.current_tier);
}

const BadgeTier* tier_in_view(const Badge& badge) {
  const BadgeTier* tier = find_tier(badge, badge.owned ? badge.current_tier : badge.next_tier);
  return tier || badge.tiers.empty() ? tier : &badge.tiers.front();
}

std::string badge_title(const Badge& badge) {
  const BadgeTier* tier = current_tier(badge);
  return tier && !tier->name.empty() ? badge.name + ' ' + tier->name : badge.name;
}

std::string icon_url(const Badge& badge) {
  const BadgeTier* tier = current_tier(badge);
  return tier && !tier->icon.empty() ? tier->icon : badge.icon;
}

std::string large_icon_url(const Badge& badge) {
  if (auto frame = badge.icon_animated.empty() ? std::nullopt : media::moving_frame(badge.icon_animated)) return *frame;
  return badge.icon_static.empty() ? icon_url(badge) : badge.icon_static;
}

const char* nitro_title(std::string_view id) {
  constexpr std::string_view TENURE = "premium_tenure_";
  // Exclusive upper limits, which must stay ascending because the first match wins. 24 months is
  // not below 24, so it is Diamond; 72 passes them all and becomes Opal.
  constexpr std::pair<uint32_t, const char*> BELOW_MONTHS[] = {
      {3, "Nitro Bronze"},   {6, "Nitro Silver"},   {12, "Nitro Gold"}, {24, "Nitro Platinum"},
      {36, "Nitro Diamond"}, {60, "Nitro Emerald"}, {72, "Nitro Ruby"}};
  if (id == "premium") return "Nitro";
  if (!id.starts_with(TENURE)) return nullptr;
  id.remove_prefix(TENURE.size());
  // "24_month" becomes "24"; without an underscore the whole rest is kept.
  id = id.substr(0, id.find('_'));
  uint32_t months = 0;
  const auto [end, error] = std::from_chars(id.data(), id.data() + id.size(), months);
  // The number must fill the whole part: "x", "12x", nothing at all and a value too large for 32
  // bits are all refused.
  if (error != std::errc() || end != id.data() + id.size()) return nullptr;
  for (const auto& [below, title] : BELOW_MONTHS)
    if (months < below) return title;
  return "Nitro Opal";
}

std::vector<const Badge*> shown_badges(App& app, discord::model::Snowflake user) {
  // One's own list is requested without an id, the same route that the arranging window updates
  // after a save.
  const auto list =
      app::load(app, routes::badges(store::is_me(app.store(), user) ? std::nullopt : std::optional(user)));
  std::vector<const Badge*> shown;
  if (list)
    for (const Badge& badge : list->badges)
      if (badge.owned && !badge.hidden) shown.push_back(&badge);
  return shown;
}

}
