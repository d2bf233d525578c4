#include "ui/settings_frame/page.h"

#include "toolkit/context.h"
#include "ui/settings_frame/open_window.h"

namespace ui::settings_frame {

Snowflake target(App& app) {
  return app.state<OpenWindow>().target;
}

bool may_leave(App& app) {
  auto& open = app.state<OpenWindow>();
  if (!open.draft) return true;
  if (!open.draft->is_changed()) {
    if (open.draft->is_saving()) discard_draft(app);
    return true;
  }
  open.refused_at = app.ctx().input().time;
  app.ctx().request_redraw();
  return false;
}

void go_to(App& app, std::string_view page_key) {
  app.later([key = std::string(page_key)](App& app) {
    const auto& open = app.state<OpenWindow>();
    if (!open.window) return;
    for (const Page* page : allowed_pages(app, *open.window, open.target))
      if (page->key == key && page != open.page) select_page(app, *page);
  });
}

void ask_to_close(App& app) {
  if (may_leave(app)) app.later(close);
}

void scroll_to_top(App& app) {
  app.state<OpenWindow>().scrolls_to_top = true;
}

std::shared_ptr<void>& state_slot(App& app, const char* type) {
  return app.state<OpenWindow>().states[type];
}

}
