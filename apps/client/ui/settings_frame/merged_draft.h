#pragma once

#include <concepts>

#include "ui/settings_frame/draft.h"

namespace ui::settings_frame {

// What was edited of `before`, laid over what is saved now.
template <class Record> using Merge = Record (*)(const Record& before, const Record& edited, const Record& now);

// A draft for a record with sets of bits, which are sent whole: it follows `saved` even while it is being edited, so
// that saving doesn't undo what somebody else has changed meanwhile.
template <class Record>
Record& merged_draft(App& app, const Record& saved, std::type_identity_t<Save<Record>> save,
                     std::type_identity_t<Merge<Record>> merge) {
  Record& edited = draft(app, saved, save);
  Record& before = static_cast<Draft<Record>&>(*draft_slot(app)).before;
  if (before != saved) {
    edited = merge(before, edited, saved);
    before = saved;
  }
  return edited;
}

template <class Field> const Field& merged(const Field& before, const Field& edited, const Field& now) {
  return edited != before ? edited : now;
}

template <std::unsigned_integral Bits> Bits merged_bits(Bits before, Bits edited, Bits now) {
  const Bits changed = before ^ edited;
  return (edited & changed) | (now & ~changed);
}

}
