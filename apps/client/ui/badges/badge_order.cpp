/*
 * Keeps the order and visibility of owned badges as two lists of ids. of() reads them from the
 * badges, move() and toggle_hidden() edit them, and apply() writes them back. Toggling takes an id
 * out of one list before adding it to the other.
 */
#include "ui/badges/badge_order.h"

#include <algorithm>

namespace ui::badges {

BadgeOrder BadgeOrder::of(std::span<const discord::model::Badge> badges) {
  BadgeOrder order;
  for (const auto& badge : badges)
    if (badge.owned && badge.id != discord::model::badge_id::STAFF)
      (badge.hidden ? order.hidden : order.shown).push_back(badge.id);
  return order;
}

bool BadgeOrder::is_hidden(uint32_t id) const {
  return std::ranges::count(hidden, id) > 0;
}

void BadgeOrder::move(uint32_t id, size_t place) {
  // The place counts after the removal: in 1, 2, 3, moving 1 to place 1 gives 2, 1, 3. A hidden or
  // unknown id changes nothing.
  if (std::erase(shown, id)) shown.insert(shown.begin() + ptrdiff_t(std::min(place, shown.size())), id);
}

void BadgeOrder::apply(std::vector<discord::model::Badge>& badges) const {
  for (auto& badge : badges) badge.hidden = is_hidden(badge.id);
  // False sorts before true, so the staff's badge leads. An id missing from a list gets that
  // list's size as its place, so hidden badges follow the shown ones, and badges in neither list
  // come last in their old order.
  std::ranges::stable_sort(badges, {}, [&](const discord::model::Badge& badge) {
    const auto place = [&](const std::vector<uint32_t>& ids) { return std::ranges::find(ids, badge.id) - ids.begin(); };
    return std::tuple(badge.id != discord::model::badge_id::STAFF, place(shown), place(hidden));
  });
}

void BadgeOrder::toggle_hidden(uint32_t id) {
  if (std::erase(hidden, id))
    shown.push_back(id);
  else if (std::erase(shown, id))
    hidden.push_back(id);
}

}
