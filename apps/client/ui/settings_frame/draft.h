#pragma once

#include <memory>
#include <string>
#include <utility>

#include "ui/settings_frame/page.h"

namespace ui::settings_frame {

// Called by "Save Changes". Checks the edits and sends them with settings_frame::send. If it sends nothing, the edits
// stay. The draft ends when all its requests have succeeded, unless it was edited further meanwhile. A request that is
// sent when another one is answered belongs to the save, too.
template <class Record> using Save = void (*)(App&, const Record& before, const Record& edited);

// Applies the user's edits of `before` to what is saved now: see base/merged.h.
template <class Record> using Merge = Record (*)(const Record& before, const Record& edited, const Record& now);

// The copy of `saved` that the page's controls edit; call this in every frame. While the copy differs, the
// unsaved-changes bar shows and the page can't be left. Fields that weren't edited follow `saved`, which others may
// change, but not during a save; then only edits made since it began keep the user on the page. If the user leaves
// before the answer, or the page goes because its server or channel did, the draft comes back with the page. A page has
// one draft at a time, a record with ==; `subject` is the role or member that it is about.
template <class Record>
Record& draft(App&, const Record& saved, std::type_identity_t<Save<Record>>, std::type_identity_t<Merge<Record>>,
              Snowflake subject = {});

void save_draft(App&);     // what "Save Changes" does; don't call it while drawing
void discard_draft(App&);  // at the end of this pass

struct AnyDraft {
  virtual ~AnyDraft() = default;
  virtual const char* type() const = 0;
  virtual bool is_changed() const = 0;
  virtual void save(App&) = 0;
  virtual void save_succeeded() = 0;

  bool is_saving() const { return unanswered > 0; }

  Snowflake subject{};
  int unanswered = 0;  // requests of the current save without an answer
  bool is_refused = false;
  std::string came_back{};  // the error, if the save was refused after the user had left the page
};
std::shared_ptr<AnyDraft>& draft_slot(App&);
std::shared_ptr<AnyDraft> take_waiting(App&, const char* type, Snowflake subject);  // null: none is waiting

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
