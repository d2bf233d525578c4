#pragma once

#include <algorithm>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace i18n {

// The key by which names are sorted in the interface's language: "Ärger" comes next to "Arm" in German, and after
// "Zorn" in Swedish.
std::string place_in_alphabet(std::string_view name);

template <class Item, class NameOf> void sort_by_name(std::span<Item> items, NameOf name_of) {
  std::vector<std::pair<std::string, Item>> placed;
  for (Item& item : items) placed.emplace_back(place_in_alphabet(name_of(item)), std::move(item));
  std::ranges::stable_sort(placed, {}, &std::pair<std::string, Item>::first);
  std::ranges::transform(placed, items.begin(), [](auto& each) { return std::move(each.second); });
}

}
