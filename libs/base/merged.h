#pragma once

#include <algorithm>
#include <concepts>
#include <vector>

// Applies what the user edited since `before` to the value as it is now, which others may have changed.
namespace base {

template <class Field> const Field& merged(const Field& before, const Field& edited, const Field& now) {
  return edited != before ? edited : now;
}

// Does so for the given fields of a record.
template <class Record>
Record merged_fields(const Record& before, const Record& edited, Record now, auto... fields) {
  ((now.*fields = merged(before.*fields, edited.*fields, now.*fields)), ...);
  return now;
}

// Items that the user added are put at the end, and items that they removed are removed.
template <class Item> std::vector<Item> merged_list(const std::vector<Item>& before, const std::vector<Item>& edited,
                                                    std::vector<Item> now) {
  if (now == before) return edited;
  const auto holds = [](const std::vector<Item>& list, const Item& item) { return std::ranges::count(list, item) > 0; };
  std::erase_if(now, [&](const Item& item) { return holds(before, item) && !holds(edited, item); });
  for (const Item& item : edited)
    if (!holds(before, item) && !holds(now, item)) now.push_back(item);
  return now;
}

template <std::unsigned_integral Bits> Bits merged_bits(Bits before, Bits edited, Bits now) {
  const Bits changed = before ^ edited;
  return (edited & changed) | (now & ~changed);
}

}
