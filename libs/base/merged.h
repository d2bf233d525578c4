#pragma once

#include <algorithm>
#include <concepts>
#include <vector>

// What somebody edited of `before`, done to what is so now: others may have changed it meanwhile.
namespace base {

template <class Field> const Field& merged(const Field& before, const Field& edited, const Field& now) {
  return edited != before ? edited : now;
}

// Of a record with such fields: the named ones.
template <class Record>
Record merged_fields(const Record& before, const Record& edited, Record now, auto... fields) {
  ((now.*fields = merged(before.*fields, edited.*fields, now.*fields)), ...);
  return now;
}

// What was put in is added at the end, and what was taken out goes.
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
