#pragma once

#include <utility>

#include "base/merged.h"
#include "ui/settings_frame/draft.h"

namespace ui::settings_frame {

// What was edited of `before`, laid over what is saved now.
template <class Record> using Merge = Record (*)(const Record& before, const Record& edited, const Record& now);

// A draft that follows `saved` even while it is being edited, for what several people change at a time, and for a
// record that is saved by several requests.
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

}
