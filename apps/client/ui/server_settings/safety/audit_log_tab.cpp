#include "ui/server_settings/safety/audit_log_tab.h"

#include <algorithm>
#include <map>
#include <memory>

#include "discord/routes/audit_log.h"
#include "ui/server_settings/rights.h"
#include "ui/server_settings/safety/audit_actions.h"
#include "ui/server_settings/safety/audit_rows.h"
#include "ui/settings_frame/paged_list.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/choices.h"
#include "ui/widgets/label.h"
#include "ui/widgets/load_placeholder.h"

namespace ui::server_settings {
namespace {

using settings_frame::state, settings_frame::target;

constexpr float ROW_GAP = 8;

using UserChoice = Choice<std::optional<Snowflake>>;
using ActionChoice = Choice<std::optional<uint64_t>>;

// What was loaded under one filter.
struct Pages {
  std::optional<ApiResult<AuditLog>> log;  // none: the first page is on its way
  bool has_more = false, is_loading_more = false;
  std::map<size_t, float> expanded;  // by place in the log: how high its details were, once drawn
};

struct Tab {
  routes::AuditFilter filter;
  std::vector<UserChoice> users{{std::nullopt, "All Users"}};  // of all pages so far, whatever their filter

  // Null: to be asked for. A late answer to another filter finds its pages gone.
  std::shared_ptr<Pages> pages;
};

void offer_users(std::vector<UserChoice>& choices, const AuditLog& page) {
  for (const auto& [id, user] : page.users)
    if (!std::ranges::count(choices, id, &UserChoice::value)) choices.push_back({id, user.username});
}

void page_arrived(App& app, Pages& pages, ApiResult<AuditLog> page) {
  const bool is_first = !std::exchange(pages.is_loading_more, false);
  if (!is_first && app::failed(app, page, "Couldn't load more of the audit log: {e}")) return;
  if (page) {
    pages.has_more = page->entries.size() >= routes::AUDIT_ENTRIES_PER_PAGE;
    offer_users(state<Tab>(app).users, *page);
  }
  if (is_first)
    pages.log = std::move(page);
  else
    append(**pages.log, std::move(*page));
}

void load_page(App& app, const Tab& tab, std::optional<Snowflake> before) {
  app::request(app, routes::audit_log(target(app), tab.filter, before),
               [wanted = std::weak_ptr(tab.pages)](App& app, ApiResult<AuditLog> page) {
                 if (const auto pages = wanted.lock()) page_arrived(app, *pages, std::move(page));
               });
}

const std::vector<ActionChoice>& action_choices() {
  static const auto choices = [] {
    std::vector<ActionChoice> all{{std::nullopt, "All Actions"}};
    for (const AuditAction& action : audit_actions())
      if (action.filter_label) all.push_back({action.type, action.filter_label});
    return all;
  }();
  return choices;
}

// True: one of them was changed.
bool draw_filters(Ui& ui, Tab& tab) {
  constexpr float GAP = 16;
  const SelectLook look{.width = std::min(220.f, (ui.available_width() - GAP) / 2)};
  bool is_changed = false;
  const auto draw_filter = [&]<class T>(Ui& ui, const char* caption, T& value, const std::vector<Choice<T>>& choices) {
    ui.column([&](Ui& ui) {
      ui.set_width(*look.width);
      field_label(ui, caption);
      is_changed |= select_box<T>(ui, Id::of(std::string_view(caption)), value, choices, look);
    });
  };
  ui.with_layout({.direction = Direction::LeftToRight}, [&](Ui& ui) {
    ui.spacing().x = GAP;
    draw_filter(ui, "FILTER BY USER", tab.filter.user, tab.users);
    draw_filter(ui, "FILTER BY ACTION", tab.filter.action, action_choices());
  });
  return is_changed;
}

// The rows between two expanded entries are all of one height, so only those in view are laid out.
void draw_entries(App& app, Ui& ui, const AuditLog& log, std::map<size_t, float>& expanded) {
  std::optional<size_t> toggled;
  size_t begin = 0;
  const auto draw_rows_before = [&](size_t end) {
    ui.scope(Id::of("audit_rows", begin), [&](Ui& ui) {
      settings_frame::visible_rows(ui, end - begin, ROW_GAP + AUDIT_ROW_HEIGHT, [&](Ui& ui, size_t row) {
        const size_t place = begin + row;
        const AuditScene scene{app.store(), target(app), log, log.entries[place]};
        ui.space(ROW_GAP);
        if (draw_audit_row(ui, scene, Id::of("audit_entry", place), expanded.contains(place))) toggled = place;
      });
    });
    begin = end;
  };
  for (auto& [place, height] : expanded) {
    draw_rows_before(place + 1);
    if (height > 0 && !ui.is_visible(Rect::from_size(ui.cursor(), {ui.available_width(), height})))
      ui.space(height);
    else
      height = draw_audit_details(ui, log.entries[place]).rect.height();
  }
  draw_rows_before(log.entries.size());
  if (toggled && !expanded.erase(*toggled)) expanded.emplace(*toggled, 0);
}

void draw_load_more(App& app, Ui& ui, const Tab& tab) {
  ui.space(2 * ROW_GAP);
  if (tab.pages->is_loading_more) return void(ui.spinner());
  if (!button(ui, "Load More", {.kind = ButtonKind::Neutral}).clicked()) return;
  tab.pages->is_loading_more = true;
  load_page(app, tab, (*tab.pages->log)->entries.back().id);
}

void draw_audit_log_tab(App& app, Ui& ui) {
  Tab& tab = state<Tab>(app);
  page_title(ui, "Audit Log");
  if (draw_filters(ui, tab) || !tab.pages) {
    tab.pages = std::make_shared<Pages>();
    load_page(app, tab, {});
  }
  ui.space(20 - ROW_GAP);

  bool again = false;
  auto log = base::loaded(tab.pages->log);
  log.again = &again;
  if (!log) ui.space(ROW_GAP);
  if (not_loaded(ui, log, {.failure = "Couldn't load the audit log: {e}"})) {
    if (again) tab.pages.reset();
    return;
  }
  if (log->entries.empty())
    return empty_notice(ui, "No Logs Yet", "Once moderators begin moderating, you can moderate the moderation here.");
  draw_entries(app, ui, *log, tab.pages->expanded);
  if (tab.pages->has_more) draw_load_more(app, ui, tab);
}

}

constexpr settings_frame::Page AUDIT_LOG_TAB{.key = "AUDIT_LOG",
                                             .title = "Audit Log",
                                             .is_allowed = has_any<VIEW_AUDIT_LOG>,
                                             .draw = draw_audit_log_tab,
                                             .left = [](App& app) { state<Tab>(app).pages.reset(); }};

}
