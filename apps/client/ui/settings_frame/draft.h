#pragma once

#include <memory>

#include "ui/settings_frame/page.h"

namespace ui::settings_frame {

// Called by "Save Changes". It checks the edits and sends them with settings_frame::send; the draft ends when all that
// it sent has succeeded, unless it was edited further meanwhile. If it sends nothing, the edits stay. What the
// answer to one of its requests sends next belongs to the save, too.
template <class Record> using Save = void (*)(App&, const Record& before, const Record& edited);

// The copy of `saved` that the page's controls edit; called in every frame. While the copy differs the unsaved-changes
// bar shows and the page can't be left; until then it follows `saved`. During a save it rests, and only what differs
// from the values on their way keeps the user. A page has one draft, a record with ==.
template <class Record> Record& draft(App&, const Record& saved, std::type_identity_t<Save<Record>>);

void discard_draft(App&);  // at the end of this pass; what is on its way is saved all the same

struct AnyDraft {
  virtual ~AnyDraft() = default;
  virtual const char* type() const = 0;
  virtual bool is_changed() const = 0;
  virtual void save(App&) = 0;
  virtual void save_succeeded() = 0;

  bool is_saving() const { return unanswered > 0; }

  int unanswered = 0;  // requests of the running save
  bool is_refused = false;
};
std::shared_ptr<AnyDraft>& draft_slot(App&);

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

template <class Record> Record& draft(App& app, const Record& saved, std::type_identity_t<Save<Record>> save) {
  std::shared_ptr<AnyDraft>& slot = draft_slot(app);
  if (!slot || slot->type() != &base::type_key<Record>) slot = std::make_shared<Draft<Record>>();
  auto& draft = static_cast<Draft<Record>&>(*slot);
  if (!draft.is_saving() && !draft.is_changed() && draft.before != saved) draft.before = draft.edited = saved;
  draft.send = save;
  return draft.edited;
}

}
