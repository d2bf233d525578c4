#include "discord/model/badge_order.h"

#include <algorithm>
#include <iterator>
#include <tuple>

#include "base/merged.h"

namespace discord::model {

BadgeOrder BadgeOrder::of(std::span<const Badge> badges) {
  BadgeOrder order;
  for (const auto& badge : badges) {
    if (!badge.owned || badge.id == badge_id::STAFF) continue;
    order.ids.push_back(badge.id);
    if (badge.hidden) order.hidden.insert(badge.id);
  }
  return order;
}

std::vector<uint32_t> BadgeOrder::those(bool are_hidden) const {
  std::vector<uint32_t> found;
  std::ranges::copy_if(ids, std::back_inserter(found), [&](uint32_t id) { return is_hidden(id) == are_hidden; });
  return found;
}

void BadgeOrder::drop(uint32_t id, size_t place) {
  std::vector<uint32_t> shown = shown_ids();
  if (!std::erase(shown, id)) return;
  shown.insert(shown.begin() + ptrdiff_t(std::min(place, shown.size())), id);
  if (shown == shown_ids()) return;
  std::ranges::copy(hidden_ids(), std::back_inserter(shown));
  ids = std::move(shown);
}

void BadgeOrder::move_to_front(uint32_t id) {
  if (std::erase(ids, id)) ids.insert(ids.begin(), id);
}

void BadgeOrder::move_to_back(uint32_t id) {
  if (std::erase(ids, id)) ids.push_back(id);
}

void BadgeOrder::toggle_hidden(uint32_t id) {
  if (!hidden.erase(id)) hidden.insert(id);
}

void BadgeOrder::apply(std::vector<Badge>& badges) const {
  for (auto& badge : badges) badge.hidden = is_hidden(badge.id);
  std::ranges::stable_sort(badges, {}, [&](const Badge& badge) {
    return std::tuple(badge.id != badge_id::STAFF, std::ranges::find(ids, badge.id) - ids.begin());
  });
}

BadgeOrder merged(const BadgeOrder& before, const BadgeOrder& edited, BadgeOrder now) {
  now.ids = base::merged(before.ids, edited.ids, now.ids);
  for (const uint32_t id : edited.ids)
    if (edited.is_hidden(id) != before.is_hidden(id) && edited.is_hidden(id) != now.is_hidden(id))
      now.toggle_hidden(id);
  return now;
}

}
