#pragma once

#include <algorithm>
#include <concepts>
#include <utility>
#include <vector>

#include "ui/settings_frame/draft.h"

namespace ui::settings_frame {

// What was edited of `before`, laid over what is saved now.
template <class Record> using Merge = Record (*)(const Record& before, const Record& edited, const Record& now);

// A draft for a record with sets of bits, which are sent whole, or one that is saved by several requests: it follows
// `saved` even while it is being edited, so that saving doesn't undo what somebody else has changed meanwhile.
template <class Record>
Record& merged_draft(App& app, const Record& saved, std::type_identity_t<Save<Record>> save,
                     std::type_identity_t<Merge<Record>> merge, Snowflake subject = {}) {
  draft(app, saved, save, subject);
  auto& draft = static_cast<Draft<Record>&>(*draft_slot(app));
  if (draft.is_saving()) return draft.edited;
  // Of several requests one may have been taken. What was typed after them counts, be it what stood there before.
  const bool was_refused = std::exchange(draft.is_refused, false);
  const Record wanted = was_refused ? merge(draft.before, draft.sent, saved) : saved;
  if (was_refused || draft.before != saved) {
    draft.edited = merge(was_refused ? draft.sent : draft.before, draft.edited, wanted);
    draft.before = saved;
  }
  return draft.edited;
}

template <class Field> const Field& merged(const Field& before, const Field& edited, const Field& now) {
  return edited != before ? edited : now;
}

// What was put in and taken out, done to the list as it is now.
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
