#include "ui/settings_frame/window.h"

#include <algorithm>
#include <utility>

#include "app/account/login_state.h"
#include "app/desktop/leaving.h"
#include "app/lost_places.h"
#include "store/store.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "toolkit/covering.h"
#include "toolkit/groups.h"
#include "toolkit/keyboard.h"
#include "toolkit/still_view.h"
#include "ui/settings_frame/open_window.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/label.h"
#include "ui/widgets/open_layers.h"
#include "ui/widgets/theme_gradient.h"

namespace ui::settings_frame {
namespace {

constexpr float NARROWEST_COLUMN = 240, WIDEST_COLUMN = 740, TO_COLUMN = 40;
constexpr float BELOW_PAGE = 140;  // keeps the last rows clear of the unsaved-changes bar
constexpr float CARD_HEADER = 50, CARD_RADIUS = 12;
constexpr float SHEET_HEADER = 44;  // for a narrow window, whose close button has no room beside the page

struct History {
  uint64_t visits = 0;
  const Page* last_of_card = nullptr;
  static constexpr auto lives = app::Lives::Program;
};

struct LastPage {
  float height = 0;
};

struct Geometry {
  Rect window, sidebar, content;
  float sidebar_indent, sidebar_width, sidebar_margin;
  float column_left, column_width, above_page;
};

Geometry card_in(const Rect& screen) {
  constexpr float WIDEST = 1220, SIDEBAR = 272, NARROWEST_SIDEBAR = 160;
  const float margin = screen.width() >= 900 ? 40 : 16;
  const Rect window = screen.grown(-std::round(std::max((screen.width() - WIDEST) / 2, margin)), -margin);
  // The smallest window, zoomed to 200 %, is only 470 wide.
  const float sidebar = std::clamp(window.width() - NARROWEST_COLUMN - 32, NARROWEST_SIDEBAR, SIDEBAR);
  const Rect content{window.min + Vec2{sidebar, CARD_HEADER}, window.max};
  const float column = std::clamp(content.width() - 2 * TO_COLUMN, NARROWEST_COLUMN, WIDEST_COLUMN);
  return {.window = window,
          .sidebar = {window.min, {content.min.x, window.max.y}},
          .content = content,
          .sidebar_indent = 8,
          .sidebar_width = sidebar - 16,
          .sidebar_margin = 16,
          .column_left = std::round(content.center().x - column / 2),
          .column_width = column,
          .above_page = 32};
}

Rect below_title_bar(const Rect& screen) {
  constexpr float TITLE_BAR = 32;
  return {screen.min + Vec2{0, TITLE_BAR}, screen.max};
}

Geometry narrow_sheet_in(const Rect& screen) {
  constexpr float SIDEBAR = 168, BESIDE_COLUMN = 20;
  const Rect window = below_title_bar(screen);
  const Rect content{window.min + Vec2{SIDEBAR, SHEET_HEADER}, window.max};
  return {.window = window,
          .sidebar = {window.min, {content.min.x, window.max.y}},
          .content = content,
          .sidebar_indent = 8,
          .sidebar_width = SIDEBAR - 16,
          .sidebar_margin = 16,
          .column_left = content.min.x + BESIDE_COLUMN,
          .column_width = std::max(content.width() - 2 * BESIDE_COLUMN, NARROWEST_COLUMN),
          .above_page = 8};
}

Geometry sheet_in(const Rect& screen) {
  constexpr float BESIDE_COLUMN = 140;  // room for the close button
  const Rect window = below_title_bar(screen);
  const float extra = std::round(std::max(0.f, screen.width() - 1018) / 2);
  const Rect content{window.min + Vec2{218 + extra, 0}, window.max};
  if (content.width() < NARROWEST_COLUMN + BESIDE_COLUMN) return narrow_sheet_in(screen);
  return {.window = window,
          .sidebar = {window.min, {content.min.x, window.max.y}},
          .content = content,
          .sidebar_indent = 20 + extra,
          .sidebar_width = 192,
          .sidebar_margin = 60,
          .column_left = content.min.x + TO_COLUMN,
          .column_width = std::min(content.width() - BESIDE_COLUMN, WIDEST_COLUMN),
          .above_page = 60};
}

Rect header_of_card(const Geometry& at) {
  return {{at.content.min.x, at.window.min.y}, {at.window.max.x, at.content.min.y}};
}

void paint_card(App& app, Ui& ui, const Geometry& at) {
  const palette::Palette& colours = palette::current();
  Painter& painter = ui.painter();
  painter.rect(at.window, CornerRadii::same(CARD_RADIUS), colours.bg_primary, {1, colours.border});
  paint_theme_gradient(ui.ctx(), painter, at.window, CARD_RADIUS, Pane::Base);
  painter.rect(at.sidebar, {.nw = CARD_RADIUS, .sw = CARD_RADIUS},
               colours.gradient ? palette::black(31) : colours.bg_secondary);

  const Rect header = header_of_card(at);
  painter.rect({{header.min.x, header.max.y - 1}, header.max}, {}, colours.border);
  if (const Page* page = app.state<OpenWindow>().page)
    painter.text({header.min.x + 20, header.center().y}, LEFT_CENTER, i18n::translate(page->title), fonts::medium(16),
                 colours.header_primary);
}

void draw_close_button(App& app, Ui& ui, const Geometry& at) {
  const Rect header = header_of_card(at);
  const Rect cross = Rect::around({header.max.x - CARD_HEADER / 2, header.center().y}, {32, 32});
  if (close_button_at(ui, cross, Id::of("settings_close")).clicked()) ask_to_close(app);
}

void paint_sheet(Ui& ui, const Geometry& at) {
  ui.painter().rect(at.sidebar, {}, palette::current().bg_secondary);
  ui.painter().rect({{at.content.min.x, at.window.min.y}, at.window.max}, {}, palette::current().bg_primary);
}

void draw_escape_button(App& app, Ui& ui, const Geometry& at) {
  const palette::Palette& colours = palette::current();
  const bool is_narrow = at.content.min.y > at.window.min.y;
  const Vec2 center = at.window.min + (is_narrow ? Vec2{at.window.width() - 28, SHEET_HEADER / 2}
                                                 : Vec2{at.column_left + at.column_width + 58, 78});
  const Shades ink{colours.interactive_normal, colours.interactive_hover};
  const IconLook look{.fill = Shades{.lit = palette::faint(31)}, .ink = ink, .radius = 18};
  const Response cross = close_button_at(ui, Rect::around(center, {36, 36}), Id::of("settings_close"), look);
  ui.painter().circle(center, 16, {}, {2, ink.when(is_lit(cross))});
  if (!is_narrow) ui.painter().text(center + Vec2{0, 32}, CENTER, i18n::translate("ESC"), fonts::bold(13), ink.rest);
  if (cross.clicked()) ask_to_close(app);
}

// The sidebar marks the last section whose heading is in the upper third of the view or above it. At the top of the
// page it marks the first.
void draw_sections(App& app, Ui& ui, std::span<const Section> sections, const Rect& view) {
  auto& open = app.state<OpenWindow>();
  size_t in_view = 0;
  const bool is_at_top = ui.cursor().y >= view.min.y;
  for (size_t i = 0; i < sections.size(); ++i) {
    if (i > 0) separator(ui, 32);
    const Rect heading = page_title(ui, sections[i].heading).rect;
    if (!is_at_top && heading.min.y <= view.min.y + view.height() / 3) in_view = i;
    if (open.wanted_section == i) ui.scroll_to(heading.grown(0, 32), Align::Min);
    ui.scope(Id::of("settings_section", i), [&](Ui& ui) { sections[i].draw(app, ui); });
  }
  if (open.wanted_section) open.section = *open.wanted_section;
  if (std::exchange(open.wanted_section, {})) open.mark_rests = true;
  if (!open.mark_rests) open.section = in_view;

  // Parts that load later move the heading that was asked for. The view follows it until the user scrolls or clicks.
  const float height = std::round(ui.min_rect().height());
  const float last_height = std::exchange(state<LastPage>(app).height, height);
  if (height == last_height || !open.mark_rests) return;
  open.wanted_section = open.section;
  ui.ctx().request_redraw();
}

void draw_page(App& app, Ui& ui, const Rect& view) {
  const auto& open = app.state<OpenWindow>();
  if (!may_use_page(app)) return forbidden_notice(ui);
  if (open.page->draw) ui.scope(Id::of(std::string_view(open.page->key)), [&](Ui& ui) { open.page->draw(app, ui); });
  draw_sections(app, ui, open.page->sections, view);
}

struct Column {
  Rect view;
  float indent, width, above, below;
};

void draw_column(Ui& ui, const ScrollArea& scroll, const Column& column, Body body) {
  ui.child({.rect = column.view, .layout = Layout::column(), .id = scroll.id}, [&](Ui& ui) {
    ui.spacing().y = 0;
    scroll.show(ui, [&](Ui& ui) {
      ui.space(column.above);
      ui.indent(column.indent, [&](Ui& ui) {
        ui.set_width(column.width);
        body(ui);
      });
      ui.space(column.below);
    });
  });
}

// Changes by others further up must not move what the user is working on. At the top, a page that is still loading may
// grow.
void hold_still(App& app, Ui& page, const Geometry& at) {
  const auto& open = app.state<OpenWindow>();
  const bool is_scrolled = page.max_rect().min.y < at.content.min.y + at.above_page;
  const bool follows_section = open.mark_rests || open.wanted_section;
  if (!follows_section && (is_scrolled || has_unsaved(app))) keep_view_still(page);
}

void draw_contents(App& app, Ui& ui, const Geometry& at) {
  auto& open = app.state<OpenWindow>();
  const bool is_card = open.window->shape == Shape::Card;
  name_layer(ui, WidgetDetails::Dialog, open.page ? i18n::translate(open.page->title) : "");
  ui.allocate_rect(at.window, {.click = true});  // clicks don't reach what is behind it
  is_card ? paint_card(app, ui, at) : paint_sheet(ui, at);

  ScrollArea sidebar{.id = Id::of("settings_sidebar", is_card), .shrink_y = false};
  if (!open.page_in_sight) sidebar.offset = Vec2{};  // otherwise it would be scrolled as in the last window
  draw_column(ui, sidebar, {at.sidebar, at.sidebar_indent, at.sidebar_width, at.sidebar_margin, at.sidebar_margin},
              [&](Ui& ui) { draw_sidebar(app, ui); });

  const bool uses_pointer = ui.input().scroll_delta != Vec2{} || ui.input().pointer.any_pressed();
  if ((uses_pointer && ui.pointer_over(at.content)) || ui.input().key_pressed(Key::Tab)) open.mark_rests = false;
  ScrollArea page{.id = Id::of("settings_page"), .shrink_y = false};
  if (!ui.sizing_pass() && std::exchange(open.scrolls_to_top, false)) page.offset = Vec2{};
  const Rect bar = Rect::from_size({at.column_left - 10, at.window.max.y - 72}, {at.column_width + 20, 52});
  draw_column(ui, page, {at.content, at.column_left - at.content.min.x, at.column_width, at.above_page, BELOW_PAGE},
              [&](Ui& ui) {
                const Group part(ui, WidgetNode::Group, open.page ? i18n::translate(open.page->title) : "");
                draw_page(app, ui, at.content);
                keep_above_bar(app, ui, bar);
                hold_still(app, ui, at);
              });

  is_card ? draw_close_button(app, ui, at) : draw_escape_button(app, ui, at);
  draw_unsaved_bar(app, ui, bar);
}

// A user with unsaved changes is warned once. What they turned to appears when the changes are saved or discarded.
void make_way(App& app) {
  auto& open = app.state<OpenWindow>();
  const auto wanted = panels_wanted_in(app.ctx());
  const bool is_warned = std::exchange(open.warned_in, wanted) == wanted;
  if (!is_warned || !has_unsaved(app)) ask_to_close(app);
}

void leave_page(App& app) {
  auto& open = app.state<OpenWindow>();
  if (open.page && open.page->left) open.page->left(app);
  put_draft_away(app);
}

void take_up_states(App& app) {
  auto& open = app.state<OpenWindow>();
  std::erase_if(app::login_state<WaitingPages>(app).all, [&](WaitingPages::Waiting& one) {
    if (one.draft || !one.is_of(open)) return false;
    one.states.merge(open.states);
    open.states = std::move(one.states);
    return true;
  });
}

void turn_to(App& app, const Page& page, std::optional<size_t> section) {
  auto& open = app.state<OpenWindow>();
  if (!open.window) return;
  leave_page(app);
  open.page = &page;
  open.page_visit = ++app.state<History>().visits;
  open.loaded.clear();
  open.scrolls_to_top = true;
  open.mark_rests = false;
  open.wanted_section = section;
  take_up_states(app);
}

}

Id window_id(Shape shape) {
  return Id::of("settings_window", shape);
}

bool is_allowed(App& app, const Page& page, Snowflake target) {
  return !page.is_allowed || page.is_allowed(app.store(), target);
}

void select_page(App& app, const Page& page, std::optional<size_t> section) {
  auto& open = app.state<OpenWindow>();
  if (page.run) return page.run(app);
  if (&page != open.page) return leave_now(app, [&page, section](App& app) { turn_to(app, page, section); });
  if (!section && page.reselected) page.reselected(app);
  open.wanted_section = section;
}

bool may_use_page(App& app) {
  const auto& open = app.state<OpenWindow>();
  return open.page && is_allowed(app, *open.page, open.target);
}

void forbidden_notice(Ui& ui) {
  page_title(ui, "Nothing to see here");
  description(ui, "You don't have permission to change these settings.");
}

std::vector<const Page*> allowed_pages(App& app, const Window& window, Snowflake target) {
  std::vector<const Page*> pages;
  for (const Entry& entry : window.entries())
    if (entry.page && !entry.page->run && is_allowed(app, *entry.page, target)) pages.push_back(entry.page);
  return pages;
}

void open(App& app, const Window& window, Snowflake target, std::string_view page_key) {
  if (app.state<OpenWindow>().window)
    return leave_now(app, [&window, target, key = std::string(page_key)](App& app) {
      close(app);
      open(app, window, target, key);
    });
  if (window.has_target && !window.has_target(app.store(), target)) return;
  auto& history = app.state<History>();
  const auto pages = allowed_pages(app, window, target);
  auto page = std::ranges::find(pages, page_key, &Page::key);
  if (page == pages.end()) page = std::ranges::find(pages, history.last_of_card);
  if (page == pages.end()) page = pages.begin();
  app.state<OpenWindow>() = {.window = &window,
                             .target = target,
                             .page = page == pages.end() ? nullptr : *page,
                             .page_visit = ++history.visits};
  take_up_states(app);
  app.ctx().request_redraw();
}

void close(App& app) {
  auto& open = app.state<OpenWindow>();
  if (!open.window) return;
  if (open.window->shape == Shape::Card) app.state<History>().last_of_card = open.page;
  leave_page(app);
  open = {};
  app.ctx().close_popup();
}

void set_aside(App& app) {
  auto& open = app.state<OpenWindow>();
  if (!open.window) return;
  if (open.window->has_target)
    app::login_state<WaitingPages>(app).all.emplace_back(open.window, open.target, open.page, nullptr,
                                                         std::exchange(open.states, {}));
  close(app);
}

bool is_open(App& app, const Window& window) {
  return app.state<OpenWindow>().window == &window;
}

void draw(App& app, Context& ctx) {
  auto& open = app.state<OpenWindow>();
  if (!open.window) return;
  const auto has_target = open.window->has_target;
  if (has_target && !has_target(app.store(), open.target)) return app.later(set_aside);
  if (has_target) app::stand_in(app, open.target);

  constexpr uint8_t DIM = 170;
  const bool is_card = open.window->shape == Shape::Card;
  const Geometry at = is_card ? card_in(ctx.screen_rect()) : sheet_in(ctx.screen_rect());
  const Id id = window_id(open.window->shape);
  open_layers::Turn turn = open_layers::enter(ctx, id, open_layers::Kind::Cover);
  if (std::exchange(turn.makes_way, false)) make_way(app);
  if (!is_card) pass_on_words(ctx, {Order::Foreground, id});  // in a card, the search field gets what is typed
  const auto backdrop = is_card ? std::optional(open_layers::paint_backdrop(ctx, id, DIM)) : std::nullopt;
  const Area area{.id = id, .order = Order::Foreground, .pos = at.window.min};
  const Response shown = area.show(ctx, [&](Ui& ui) { draw_contents(app, ui, at); });
  if (backdrop) ctx.set_sublayer(backdrop->layer, shown.layer);

  const bool was_typing = std::exchange(open.had_keyboard, is_typing(ctx)) && is_card;
  if (was_typing && !(open.draft && open.draft->is_changed())) return;  // leaves only the text field, not the window
  const bool is_pressed_beside = backdrop && backdrop->down();          // false if the press was on a notification
  if (open_layers::closed_by_escape(ctx, turn) ||
      (is_pressed_beside && open_layers::closed_by_press(ctx, turn, {&at.window, 1})))
    ask_to_close(app);
}

void note_unsaved(App& app, Context&) {
  app.state<app::UnsavedForms>().any = has_unsaved(app);
}

}
