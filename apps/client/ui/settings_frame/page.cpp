/*
 * Decides whether the user may leave the open settings page. leave puts the wish off until after
 * drawing, and leave_now then refuses it for a changed draft, asks first for an unsaved form, or
 * carries it out. A draft that is only being saved doesn't hold the user back but is put away to
 * wait for its answer.
 */
#include "ui/settings_frame/page.h"

#include "toolkit/context.h"
#include "ui/settings_frame/open_window.h"
#include "ui/settings_frame/question.h"
#include "ui/settings_frame/requests.h"
#include "ui/widgets/held_press.h"
#include "ui/widgets/open_layers.h"

namespace ui::settings_frame {
namespace {

// A page that waits for a paste counts as changed, too.
bool has_unsaved_form(App& app) {
  const Page* const page = app.state<OpenWindow>().page;
  return (page && page->is_unsaved && page->is_unsaved(app)) || open_layers::holds_words(app.ctx()) ||
         held_press(app.ctx()).form_waits;
}

}

Snowflake target(App& app) {
  return app.state<OpenWindow>().target;
}

void leave(App& app, app::Action then) {
  // This may be called for the answer to a save, after the window has closed.
  app.later([asked = opening(app), then = std::move(then)](App& app) {
    // Closing renews the opening, so a wish from a window that has closed can't act on one opened
    // since.
    if (opening(app) == asked) leave_now(app, then);
  });
}

bool has_unsaved(App& app) {
  const auto& draft = app.state<OpenWindow>().draft;
  return (draft && draft->is_changed()) || has_unsaved_form(app);
}

void leave_now(App& app, const app::Action& then) {
  auto& open = app.state<OpenWindow>();
  if (open.draft && open.draft->is_changed()) {
    open.refused_at = app.ctx().input().time;
    app.ctx().request_focus(UNSAVED_BAR);
    return app.ctx().request_redraw();
  }
  // What the user has just sent may be saved before they answer the question.
  if (has_unsaved_form(app))
    return ask(app,
               {.title = "Careful — you have unsaved changes!", .confirm = "Discard Changes", .foot = modal::Foot::Row},
               then, has_unsaved);
  if (open.draft && open.draft->is_saving()) put_draft_away(app);
  then(app);
}

void go_to(App& app, std::string_view page_key) {
  app.later([key = std::string(page_key)](App& app) {
    const auto& open = app.state<OpenWindow>();
    if (!open.window) return;
    // An unknown key, or one the user isn't allowed to open, does nothing. The open page isn't
    // opened afresh.
    for (const Page* page : allowed_pages(app, *open.window, open.target))
      if (page->key == key && page != open.page) select_page(app, *page);
  });
}

void ask_to_close(App& app) {
  leave(app, close);
}

void scroll_to_top(App& app) {
  app.state<OpenWindow>().scrolls_to_top = true;
}

std::shared_ptr<void>& state_slot(App& app, const char* type) {
  // The first use creates an empty slot. The map compares addresses, so equal text elsewhere is
  // another key.
  return app.state<OpenWindow>().states[type];
}

}
