#include <algorithm>
#include <utility>

#include "base/text/characters.h"
#include "base/text/search_text.h"
#include "style/fonts.h"
#include "style/legible.h"
#include "style/palette.h"
#include "toolkit/keyboard.h"
#include "toolkit/rows.h"
#include "toolkit/still_view.h"
#include "ui/settings_frame/open_window.h"
#include "ui/widgets/fitted_caption.h"
#include "ui/widgets/focus_at_end.h"
#include "ui/widgets/label.h"
#include "ui/widgets/list_rows.h"
#include "ui/widgets/no_match.h"
#include "ui/widgets/open_layers.h"
#include "ui/widgets/setting_rows.h"
#include "ui/widgets/text_fields.h"

namespace ui::settings_frame {
namespace {

Id search_id() {
  return Id::of("settings_search");
}

bool holds(const char* english, const text::SearchText& query) {
  return query.is_in(i18n::translate(english));
}

bool section_matches_query(const Section& section, const text::SearchText& query) {
  return holds(section.heading, query) ||
         std::ranges::any_of(section.keywords, [&](const char* keyword) { return holds(keyword, query); });
}

bool entry_matches_query(const Page& page, const text::SearchText& query) {
  return holds(page.title, query) || (page.holds && page.holds(query)) ||
         std::ranges::any_of(page.sections, [&](const Section& each) { return section_matches_query(each, query); });
}

bool heading_matches_query(const Section& section, const text::SearchText& query) {
  return holds(section.heading, query);
}

std::optional<size_t> best_section(const Page& page, const text::SearchText& query) {
  if (query.empty()) return {};
  for (const auto matches : {heading_matches_query, section_matches_query})
    for (size_t i = 0; i < page.sections.size(); ++i)
      if (matches(page.sections[i], query)) return i;
  return {};
}

// The page that Enter in the search leads to: one with such a title, or otherwise one with such a heading. Null:
// nothing was found.
const Page* best_hit(App& app, const text::SearchText& query) {
  const auto& open = app.state<OpenWindow>();
  if (query.empty()) return nullptr;
  std::vector<const Page*> hits = allowed_pages(app, *open.window, open.target);
  std::erase_if(hits, [&](const Page* page) { return !entry_matches_query(*page, query); });
  const auto rank = [&](const Page* page) {
    const auto section = best_section(*page, query);
    const bool has_heading = section && heading_matches_query(page->sections[*section], query);
    return holds(page->title, query) ? 0 : has_heading ? 1 : 2;
  };
  const auto best = std::ranges::min_element(hits, {}, rank);
  return best == hits.end() ? nullptr : *best;
}

// What is typed while a button of the page has the focus becomes the next search.
void take_words(App& app, std::string_view search) {
  Context& ctx = app.ctx();
  if (ctx.has_focus(search_id())) return;
  take_words(app.ctx(), search_id());
  if (ctx.has_focus(search_id())) focus_to_replace(ctx, search_id(), search);
}

// True: Enter was pressed in the search field.
bool draw_search(App& app, Ui& ui, std::string& search) {
  constexpr float INSET = 8;
  take_words(app, search);
  const float width = ui.available_width() - 2 * INSET;
  bool is_entered = false;
  ui.indent(INSET, [&](Ui& ui) {
    is_entered =
        text_field(ui, {.text = search, .id = search_id(), .label = in_field("Search"), .limit = 100, .width = width})
            .submitted;
  });
  return is_entered;
}

void draw_rule(Ui& ui) {
  const Rect rule = ui.allocate({ui.available_width(), 17}).rect;
  ui.painter().rect(rule.grown(-10, -8), {}, palette::current().border);
}

void draw_group_title(Ui& ui, Shape shape, const char* title) {
  const Colour colour = palette::current().text_muted;
  if (shape == Shape::Card) {
    ui.space(12);
    ui.indent(18, [&](Ui& ui) { label(ui, title, fonts::medium(13), colour); });
  } else {
    draw_rule(ui);
    ui.space(6);
    ui.indent(10, [&](Ui& ui) { label(ui, title, fonts::bold(12), colour); });
  }
  ui.space(6);
}

Response draw_sheet_row(Ui& ui, const char* title, bool selected, bool danger) {
  const palette::Palette& colours = palette::current();
  const std::string_view name = i18n::translate(title);
  const Response row =
      list_row(ui, {.name = name, .height = 32, .selected = selected, .radius = 6, .fill = faint_when_lit()});
  const Colour plain = is_lit(row) ? colours.interactive_hover : colours.interactive_normal;
  const Colour ink = danger ? palette::legible(colours.danger) : selected ? colours.interactive_active : plain;
  paint_fitted_caption(ui, {row.rect.min.x + 10, row.rect.center().y}, LEFT_CENTER, name,
                       selected ? fonts::medium(15.5f) : fonts::plain(15.5f), ink, row.rect.width() - 14);
  ui.space(2);
  return row;
}

Response draw_section_row(Ui& ui, const Section& section, bool marked) {
  const palette::Palette& colours = palette::current();
  const std::string_view name = i18n::translate(section.heading);
  const Response row = list_row(ui, {.name = name, .height = 28, .fill = Shades{}});
  const Rect& rect = row.rect;
  ui.painter().rect(Rect::from_size(rect.min + Vec2{25, 0}, {2, rect.height()}), {},
                    marked ? colours.interactive_active : colours.border);
  paint_fitted_caption(ui, {rect.min.x + 44, rect.center().y}, LEFT_CENTER, name, fonts::medium(14),
                       marked || is_lit(row) ? colours.interactive_active : colours.text_faint, rect.width() - 48);
  return row;
}

// Below the page's row are the sections of the shown page or, during a search, the sections that were found. Enter in
// the search field opens the page marked as `is_offered`; Down moves to it, and from there to the others.
void draw_entry(App& app, Ui& ui, const Page& page, const text::SearchText& query, bool is_offered, bool is_picked) {
  auto& open = app.state<OpenWindow>();
  const bool selected = &page == open.page;
  const auto select = [&](std::optional<size_t> section) {
    app.later([&page, section](App& app) { select_page(app, page, section); });
  };
  const char* title = page.sidebar_title ? page.sidebar_title(app.store(), open.target) : page.title;
  if (page.run) draw_rule(ui);
  const Response row = open.window->shape == Shape::Card ? nav_row(ui, page.icon, title, selected, page.run)
                                                         : draw_sheet_row(ui, title, selected, page.run);
  if (selected) open.page_row = row.id;
  if (is_offered && ui.ctx().has_focus(search_id())) {
    speak_choice(ui.ctx(), row, i18n::translate(title));
    if (ui.input().consume(Key::ArrowDown)) ui.ctx().request_focus(row.id);
  }
  // The sidebar doesn't scroll if the row can be seen, so a row that was clicked stays under the pointer.
  if (selected && !ui.sizing_pass() && open.page_in_sight != &page) {
    open.page_in_sight = &page;
    if (!ui.clip_rect().contains(row.rect)) ui.scroll_to(row.rect.grown(0, 40));
  }
  for (size_t i = 0; i < page.sections.size(); ++i) {
    if (query.empty() ? !selected : !section_matches_query(page.sections[i], query)) continue;
    if (draw_section_row(ui, page.sections[i], selected && i == open.section).clicked()) select(i);
  }
  if (row.clicked() || is_picked) select(best_section(page, query));
  if (is_picked) ui.ctx().request_focus(row.id);  // from there Tab leads into the page
}

}

void focus_search(App& app) {
  Context& ctx = app.ctx();
  if (open_layers::is_front(ctx, window_id(Shape::Card)) && !is_typing(ctx) && !ctx.any_popup_open())
    focus_to_replace(ctx, search_id(), app.state<OpenWindow>().search);
}

void draw_sidebar(App& app, Ui& ui) {
  auto& open = app.state<OpenWindow>();
  const Window& window = *open.window;
  if (window.draw_head) window.draw_head(app, ui);
  const bool is_entered = window.shape == Shape::Card && draw_search(app, ui, open.search);

  const Rows rows(ui, {.id = Id::of("settings_pages"), .name = i18n::translate("Settings"), .current = open.page_row});
  const text::SearchText query(text::trim(open.search));
  const Page* offered = best_hit(app, query);
  const char* group = "";  // its title is only drawn with the first page that shows
  bool has_found = query.empty();
  for (const Entry& entry : window.entries()) {
    if (!entry.page) {
      group = entry.group;
    } else if (is_allowed(app, *entry.page, open.target) && entry_matches_query(*entry.page, query)) {
      has_found = true;
      if (*group && !entry.page->run) draw_group_title(ui, window.shape, std::exchange(group, ""));
      ui.scope(Id::of("settings_entry", std::string_view(entry.page->title)), [&](Ui& ui) {
        const bool is_offered = entry.page == offered;
        draw_entry(app, ui, *entry.page, query, is_offered, is_offered && is_entered);
      });
    }
  }
  if (is_entered && !offered) ui.ctx().request_focus(search_id());  // Enter found nothing, so the user can go on typing
  if (!has_found) {
    speak_no_match(ui, "No results found.");
    draw_group_title(ui, window.shape, "No results found.");
  }
  if (window.draw_foot) window.draw_foot(app, ui);
  keep_view_still(ui);  // pages appear and disappear with the user's rights, and sections with the open page
}

}
