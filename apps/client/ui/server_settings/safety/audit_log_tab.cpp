/*
 * Draws the audit log tab: two filters, then the pages of entries one under another, where a click
 * on a row opens its details. The filters are drawn before the pages, so a changed filter takes
 * the list back to one page within the same frame. A further page is asked for by the id of the
 * last entry of the page above it, so the pages have to be walked in order. Users named in the
 * loaded pages flow back into the choices of the user filter.
 */
#include <algorithm>
#include <map>

#include "app/pages.h"
#include "discord/routes/audit_log.h"
#include "ui/server_settings/rights.h"
#include "ui/server_settings/safety/audit_actions.h"
#include "ui/server_settings/safety/audit_rows.h"
#include "ui/server_settings/tabs.h"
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

struct Tab {
  routes::AuditFilter filter;
  std::vector<UserChoice> users{{std::nullopt, "All Users"}};  // found in all pages so far, with any filter
  size_t pages = 1;                                            // that are shown
  // An entry is expanded as long as its id is a key here, whatever the height; 0 means that its
  // details haven't been measured yet.
  std::map<Snowflake, float> expanded;                         // by entry: how high its details were, once drawn
};

// Nothing is taken out of the choices, so a user stays on offer when a filtered page no longer
// names them.
void offer_users(std::vector<UserChoice>& choices, const AuditLog& page) {
  for (const auto& [id, user] : page.users)
    if (!std::ranges::count(choices, id, &UserChoice::value)) choices.push_back({id, user.username});
}

const std::vector<ActionChoice>& action_choices() {
  // Built on the first call and kept, because the select box gets the choices by reference in each
  // frame.
  static const auto choices = [] {
    std::vector<ActionChoice> all{{std::nullopt, "All Actions"}};
    for (const AuditAction& action : audit_actions())
      if (action.filter_label) all.push_back({action.type, action.filter_label});
    return all;
  }();
  return choices;
}

// True: a filter was changed.
bool draw_filters(Ui& ui, Tab& tab) {
  constexpr float GAP = 16;
  // Both boxes fit side by side: with 400 available each is (400 - 16) / 2 = 192 wide, and from
  // 456 on they stay at 220.
  const SelectLook look{.width = std::min(220.f, (ui.available_width() - GAP) / 2)};
  bool is_changed = false;
  const auto draw_filter = [&]<class T>(Ui& ui, const char* caption, T& value, const std::vector<Choice<T>>& choices) {
    ui.column([&](Ui& ui) {
      ui.set_width(*look.width);
      field_label(ui, caption);
      // Collected with |=, so that the second box can't wipe out a change made in the first.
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
void draw_entries(App& app, Ui& ui, const AuditLog& page, std::map<Snowflake, float>& expanded) {
  // Applied after the loop: the map decides both where the rows are split and which of them look
  // expanded, and must stay the same while they are drawn.
  std::optional<Snowflake> toggled;
  size_t begin = 0;
  // Draws the rows from begin up to end as one run and moves begin on. With entry 3 of 50
  // expanded, the runs are rows 0 to 3 and 4 to 49. A run must not be empty, since its first entry
  // gives the scope its id.
  const auto draw_rows_before = [&](size_t end) {
    ui.scope(Id::of("audit_rows", page.entries[begin].id), [&](Ui& ui) {
      settings_frame::visible_rows(ui, end - begin, ROW_GAP + AUDIT_ROW_HEIGHT, [&](Ui& ui, size_t row) {
        const AuditLogEntry& entry = page.entries[begin + row];
        ui.space(ROW_GAP);
        if (draw_audit_row(ui, {app.store(), target(app), page, entry}, Id::of("audit_entry", entry.id),
                           expanded.contains(entry.id)))
          toggled = entry.id;
      });
    });
    begin = end;
  };
  for (size_t place = 0; place < page.entries.size(); ++place) {
    const auto details = expanded.find(page.entries[place].id);
    if (details == expanded.end()) continue;
    // The expanded entry's own row closes the run, so its details come right below it.
    draw_rows_before(place + 1);
    float& height = details->second;
    // Out of view, the height from the last drawing is enough to keep the scroll length. At 0
    // there is none yet, so the details are drawn wherever they are.
    if (height > 0 && !ui.is_visible(Rect::from_size(ui.cursor(), {ui.available_width(), height})))
      ui.space(height);
    else
      height = draw_audit_details(ui, page.entries[place]).rect.height();
  }
  // Nothing is left when the last entry is expanded or the page has no entries.
  if (begin < page.entries.size()) draw_rows_before(page.entries.size());
  // If nothing was erased, the entry was closed, so it is opened now.
  if (toggled && !expanded.erase(*toggled)) expanded.emplace(*toggled, 0);
}

void draw_pages(App& app, Ui& ui, Tab& tab) {
  std::optional<Snowflake> before;
  for (size_t i = 0; i < tab.pages; ++i) {
    const auto page = app::load(app, routes::audit_log(target(app), tab.filter, before));
    // A further page that failed is taken back: if the second of 2 pages fails, i is 1 and pages
    // becomes 1. The pages above stay, and the button below is drawn again for another try. A
    // failed first page has no `before` and goes to not_loaded instead.
    if (before && page.error) {
      app::toast_failure(app, "Couldn't load more of the audit log: {e}", *page.error);
      tab.pages = i;
      break;
    }
    if (!page) ui.space(ROW_GAP);
    if (not_loaded(ui, page, {.failure = "Couldn't load the audit log: {e}"})) return;
    // A further page can be empty when the log ends exactly at a page's end; that is no reason for
    // the notice.
    if (page->entries.empty() && !before)
      return empty_notice(ui, "No Logs Yet", "Once moderators begin moderating, you can moderate the moderation here.");
    offer_users(tab.users, *page);
    draw_entries(app, ui, *page, tab.expanded);
    // A page that isn't full is the last one, so there is no button. This also keeps an empty page
    // away from back().
    if (page->entries.size() < routes::AUDIT_ENTRIES_PER_PAGE) return;
    before = page->entries.back().id;
  }
  ui.space(2 * ROW_GAP);
  if (button(ui, "Load More", {.kind = ButtonKind::Neutral}).clicked()) ++tab.pages;
}

void draw_audit_log_tab(App& app, Ui& ui) {
  Tab& tab = state<Tab>(app);
  page_title(ui, "Audit Log");
  if (draw_filters(ui, tab)) tab.pages = 1;
  // Each row brings ROW_GAP above itself, so 12 here and 8 there make 20.
  ui.space(20 - ROW_GAP);
  draw_pages(app, ui, tab);
}

void leave(App& app) {
  // The filter, the offered users and the expanded entries are left as they are.
  state<Tab>(app).pages = 1;
  app::forget(app, routes::audit_log(target(app), {}, {}));
}

}

constexpr settings_frame::Page AUDIT_LOG_TAB{.key = "AUDIT_LOG",
                                             .title = "Audit Log",
                                             .is_allowed = has_any<VIEW_AUDIT_LOG>,
                                             .draw = draw_audit_log_tab,
                                             .left = leave};

}
