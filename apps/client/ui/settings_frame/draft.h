#pragma once

#include <memory>
#include <string>
#include <utility>

#include "ui/settings_frame/page.h"

namespace ui::settings_frame {

// Called by "Save Changes". It checks the edits and sends them with settings_frame::send; the draft ends when all that
// it sent has succeeded, unless it was edited further meanwhile. If it sends nothing, the edits stay. What the
// answer to one of its requests sends next belongs to the save, too.
template <class Record> using Save = void (*)(App&, const Record& before, const Record& edited);

// What was edited of `before`, laid over what is saved now: base/merged.h.
template <class Record> using Merge = Record (*)(const Record& before, const Record& edited, const Record& now);

// The copy of `saved` that the page's controls edit; called in every frame. While the copy differs the unsaved-changes
// bar shows and the page can't be left. What isn't edited follows `saved`, which others may change. During a save it
// rests, and only what differs from the values on their way keeps the user. If they leave before its answer, the draft
// comes back with its page, and so it does if the page went because its server or channel did. A page has one draft at
// a time, a record with ==; `subject` is the role or member that it is about.
template <class Record>
Record& draft(App&, const Record& saved, std::type_identity_t<Save<Record>>, std::type_identity_t<Merge<Record>>,
              Snowflake subject = {});

void save_draft(App&);     // what "Save Changes" does; not while drawing
void discard_draft(App&);  // at the end of this pass

struct AnyDraft {
  virtual ~AnyDraft() = default;
  virtual const char* type() const = 0;
  virtual bool is_changed() const = 0;
  virtual void save(App&) = 0;
  virtual void save_succeeded() = 0;

  bool is_saving() const { return unanswered > 0; }

  Snowflake subject{};
  int unanswered = 0;  // requests of the running save
  bool is_refused = false;
  std::string came_back{};  // why it was refused, if its page was left meanwhile
};
std::shared_ptr<AnyDraft>& draft_slot(App&);
std::shared_ptr<AnyDraft> take_waiting(App&, const char* type, Snowflake subject);  // null: none came back

template <class Record> struct Draft : AnyDraft {
  Record before, edited, sent;
  Save<Record> send = nullptr;

  const char* type() const override { return &base::type_key<Record>; }
  bool is_changed() const override { return edited != (is_saving() ? sent : before); }
  void save(App& app) override {
    sent = edited;
    send(app, before, sent);
  }
  void save_succeeded() override { before = sent; }
};

template <class Record>
Record& draft(App& app, const Record& saved, std::type_identity_t<Save<Record>> save,
              std::type_identity_t<Merge<Record>> merge, Snowflake subject) {
  std::shared_ptr<AnyDraft>& slot = draft_slot(app);
  const char* const type = &base::type_key<Record>;
  const bool is_new = !slot || slot->type() != type || slot->subject != subject;
  if (is_new || (!slot->is_changed() && !slot->is_saving()))
    if (auto waiting = take_waiting(app, type, subject)) slot = std::move(waiting);
  if (!slot || slot->type() != type || slot->subject != subject) {
    slot = std::make_shared<Draft<Record>>();
    slot->subject = subject;
  }
  auto& draft = static_cast<Draft<Record>&>(*slot);
  draft.send = save;
  if (draft.is_saving()) return draft.edited;
  if (!draft.is_changed()) draft.before = draft.edited = saved;
  if (draft.before != saved) {
    draft.edited = merge(draft.before, draft.edited, saved);
    draft.before = saved;
  }
  return draft.edited;
}

}
