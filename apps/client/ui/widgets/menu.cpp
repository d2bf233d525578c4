#include "ui/widgets/menu.h"

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

#include "style/fonts.h"
#include "toolkit/groups.h"
#include "toolkit/keyboard.h"
#include "ui/widgets/input_queries.h"
#include "ui/widgets/open_layers.h"
#include "ui/widgets/tooltips.h"

namespace ui::menu {

namespace {

constexpr float NARROWEST = 126, WIDEST = 320, WIDEST_SUBMENU = 420;  // the names of sound devices are long
constexpr float TO_WINDOW_EDGE = 8;

// The rows whose submenus are open, from the first level on.
struct OpenPath {
  std::vector<size_t> rows;
  uint64_t seen = 0;
  SubmenuWay way{};           // to the deepest one
  bool enters_level = false;  // the deepest one was opened by a key: its first row gets the focus
  std::vector<Rect> submenus{}, gone{};
  double gone_since = 0;
};

struct Menu {
  Context& ctx;
  Id id;
  FunctionRef<ItemView(Path)> item;
  OpenPath& open;
  std::vector<size_t> chosen;
  std::vector<Rect> submenus;

  bool follows_pointer(size_t depth) const;
  void use_row(const Response& row, const std::vector<size_t>& path, bool opens);
  void draw_own_row(Ui& ui, const ItemView& view, size_t depth);
  void walk_level(Ui& ui, size_t depth);
  void draw_level(Ui& ui, std::vector<size_t> path, size_t count);
  LayerId draw_submenu(const std::vector<size_t>& path, size_t count, const Rect& row);
  float width(std::vector<size_t> path, size_t count) const;
};

// Whether the pointer is between the submenu and the place where it left the row. Other rows are on the way.
bool is_between(Vec2 from, Vec2 pointer, const Rect& submenu) {
  constexpr float SLACK = 16;  // nobody moves the mouse in a straight line
  const float edge = submenu.min.x > from.x ? submenu.min.x : submenu.max.x;
  const float part = std::clamp((pointer.x - from.x) / (edge - from.x), 0.f, 1.f);
  const float highest = std::lerp(from.y, submenu.min.y, part), lowest = std::lerp(from.y, submenu.max.y, part);
  return pointer.y >= highest - SLACK && pointer.y <= lowest + SLACK;
}

// The list is scrolled to its top each time it opens.
void show_rows(Ui& ui, Id id, float room, Body draw) {
  ScrollArea rows{.id = id.with("rows"), .max_size = {1e9f, room}};
  if (!ui.ctx().layer_visible({Order::Foreground, id}, false, true)) rows.offset = Vec2{};
  frames::keep_scroll_bar(ui);
  rows.show(ui, draw);
}

struct SubmenuPlace {
  Vec2 pos;
  float most_height;
};

// To the right of its row, or to the left when there is no room. In a narrow window it covers the rows below or above.
SubmenuPlace place_submenu(const Rect& row, Vec2 size, const Rect& screen) {
  constexpr float ASIDE = 12, UP = 8;
  const float right = row.max.x + ASIDE, left = row.min.x - ASIDE - size.x;
  if (right + size.x < screen.max.x || left >= screen.min.x) {
    const float top = std::max(screen.min.y, std::min(row.min.y - UP, screen.max.y - size.y));
    return {{right + size.x < screen.max.x ? right : left, top}, screen.height()};
  }
  const float x = std::min(row.min.x + ASIDE, screen.max.x - size.x);
  const float above = row.min.y - screen.min.y, below = screen.max.y - row.max.y;
  if (below >= above) return {{x, row.max.y}, below};
  return {{x, std::max(screen.min.y, row.min.y - size.y)}, above};
}

// The menu is as wide as its widest row.
float Menu::width(std::vector<size_t> path, size_t count) const {
  constexpr float ICON_ROOM = 28;
  const float limit = path.empty() ? WIDEST : WIDEST_SUBMENU;
  float widest = 0;
  path.push_back(0);
  for (path.back() = 0; path.back() < count; ++path.back()) {
    const ItemView row = item(path);
    const auto text_width = [&](const Caption& text, const FontSpec& font) {
      return text.empty()
                 ? 0
                 : ctx.fonts().layout_unwrapped(text.shown(), font, drawcore::PLACEHOLDER_COLOUR)->rect.width();
    };
    float width = std::max(text_width(row.label, fonts::medium(14)), text_width(row.description, fonts::plain(12)));
    if (*row.icon) width += ICON_ROOM;
    if (row.children > 0 || row.mark != Mark::None) width += ICON_ROOM;
    widest = std::max(widest, width);
  }
  return std::clamp(widest + 16 + 16, NARROWEST, limit);
}

bool Menu::follows_pointer(size_t depth) const {
  const Id submenu = open.rows.size() > depth ? id.with("sub", depth + 1, open.rows[depth]) : Id();
  return !keeps_open(ctx, open.way, submenu);
}

void Menu::use_row(const Response& row, const std::vector<size_t>& path, bool opens) {
  const size_t depth = path.size() - 1;
  const bool is_open = open.rows.size() > depth && open.rows[depth] == path.back();
  const bool enters = opens && row.has_focus() && (row.clicked() || ctx.input().consume(Key::ArrowRight));
  // `hovered` comes from the last frame's rectangles, and a menu that opens upwards was first measured below its
  // button.
  const auto pointer = ctx.input().pointer.interact_pos;
  const bool is_pointed_at =
      row.hovered() && pointer && row.rect.contains(*pointer) && (is_open || follows_pointer(depth));
  if (enters || (!is_open && (is_pointed_at || row.clicked() || row.gained_focus()))) {
    auto rows = open.rows;
    rows.resize(std::min(rows.size(), depth));
    if (opens && (enters || is_pointed_at || row.clicked())) rows.push_back(path.back());
    if (enters || rows != open.rows) ctx.request_redraw();
    open.rows = std::move(rows);
    open.enters_level = enters;
  }
  if (is_pointed_at && opens && open.rows.size() == depth + 1) open.way.left_row_at = *pointer;
  if (row.clicked() && !opens) chosen = path;
}

// Pointing at a row that draws itself closes its neighbour's submenu, as with any other row.
void Menu::draw_own_row(Ui& ui, const ItemView& view, size_t depth) {
  const Vec2 corner = ui.cursor();
  view.draw(ui);
  const Rect row{corner, {ui.max_rect().max.x, ui.cursor().y}};
  if (open.rows.size() > depth && ui.pointer_over(row) && follows_pointer(depth)) open.rows.resize(depth);
}

// The arrow keys work on the level that has the focus, or otherwise on the deepest open one.
void Menu::walk_level(Ui& ui, size_t depth) {
  if (ui.sizing_pass() || !open_layers::is_front(ctx, id)) return;
  const bool is_deepest = open.rows.size() == depth;
  if (is_deepest && std::exchange(open.enters_level, false)) {
    if (const auto focused = ctx.focused()) ctx.surrender_focus(*focused);
    step_focus(ctx, ui.layer(), false);
  }
  if (focused_layer(ctx) == ui.layer() || (!ctx.focused() && is_deepest)) walk_with_arrows(ctx, ui.layer());
}

void Menu::draw_level(Ui& ui, std::vector<size_t> path, size_t count) {
  const size_t depth = path.size();
  ui.spacing() = {};
  path.push_back(0);
  std::optional<Response> opener;
  for (size_t i = 0; i < count; ++i) {
    path.back() = i;
    const ItemView view = item(path);
    if (view.draw) {
      draw_own_row(ui, view, depth);
      continue;
    }
    if (view.label.empty()) {
      separator(ui);
      continue;
    }
    const bool opens = view.children > 0;
    const bool is_open = opens && open.rows.size() > depth && open.rows[depth] == i;
    const Response row = menu::row(ui, view.label,
                                   {.icon = view.icon,
                                    .description = view.description,
                                    .mark = view.mark,
                                    .on = opens ? is_open : view.on,
                                    .enabled = view.enabled,
                                    .danger = view.danger,
                                    .opens = opens});
    if (opens) row.describe(WidgetNode::Button, view.label.shown(), is_open ? "expanded" : "collapsed");
    use_row(tooltip(row, view.tooltip), path, opens && view.enabled);
    if (open.rows.size() > depth && open.rows[depth] == i) opener = row;
  }
  walk_level(ui, depth);
  if (!opener || open.rows.size() <= depth) return;  // a row below the opener may have closed the submenu
  path.back() = open.rows[depth];
  const LayerId submenu = draw_submenu(path, item(path).children, opener->rect);
  if (focused_layer(ctx) != submenu || !ctx.input().consume(Key::ArrowLeft)) return;
  open.rows.resize(depth);
  opener->request_focus();
}

LayerId Menu::draw_submenu(const std::vector<size_t>& path, size_t count, const Rect& row) {
  const Rect screen = ctx.screen_rect().grown(-TO_WINDOW_EDGE);
  const float wide = std::min(width(path, count), screen.width());
  const Id submenu = id.with("sub", path.size(), path.back());
  const Vec2 size{wide, ctx.area_rect(submenu).value_or(Rect{}).height()};
  const auto [pos, most_height] = place_submenu(row, size, screen);
  const Frame frame = frames::menu();
  const Response shown = Area{.id = submenu, .order = Order::Foreground, .pos = pos}.show(ctx, [&](Ui& ui) {
    name_layer(ui, WidgetDetails::Menu, item(path).label.shown());
    frame.show(ui, [&](Ui& ui) {
      ui.set_width(wide - frame.inner.left - frame.inner.right);
      const float room = most_height - frame.inner.top - frame.inner.bottom;
      show_rows(ui, submenu, room, [&](Ui& ui) { draw_level(ui, path, count); });
    });
  });
  submenus.push_back(shown.rect);
  return shown.layer;
}

// A press on a submenu that is fading away doesn't count as a press outside the menu.
std::span<const Rect> just_gone(Context& ctx, OpenPath& open, const std::vector<Rect>& submenus) {
  constexpr double FADING = 0.3;
  const double now = ctx.input().time;
  if (!open.submenus.empty() && submenus != open.submenus) {
    open.gone = open.submenus;
    open.gone_since = now;
  }
  open.submenus = submenus;
  return now - open.gone_since < FADING ? std::span<const Rect>(open.gone) : std::span<const Rect>();
}

bool has_menu_key(const InputState& input) {
  constexpr Key KEYS[] = {Key::ArrowDown, Key::ArrowUp, Key::ArrowLeft, Key::ArrowRight, Key::Tab};
  return std::ranges::any_of(KEYS, [&](Key key) { return input.key_pressed(key); });
}

}

// A pointer that rests on a row must not close a submenu that the keyboard opened. Nor must a pointer that crosses
// other rows on its way to the submenu.
bool keeps_open(Context& ctx, const SubmenuWay& way, Id submenu) {
  constexpr double REST = 0.25;
  const PointerState& pointer = ctx.input().pointer;
  if (way.last_key && pointer.still_since <= *way.last_key) return true;
  const double rested = ctx.input().time - pointer.still_since;
  const auto place = ctx.area_rect(submenu);
  if (!place || !pointer.interact_pos || rested >= REST || !is_between(way.left_row_at, *pointer.interact_pos, *place))
    return false;
  ctx.request_redraw_after(REST - rested);
  return true;
}

PathOutcome show_items(Context& ctx, const popout::Popout& popout, size_t count, FunctionRef<ItemView(Path)> item) {
  const Id id = Id::of(popout.id);
  auto& open = ctx.data().get_or_insert<OpenPath>(id);
  if (open.seen + 1 < ctx.frame_nr()) {
    open = {};
    open.enters_level = focused_layer(ctx) && !is_typing(ctx);
    if (open.enters_level) open.way.last_key = ctx.input().time;
  }
  open.seen = ctx.frame_nr();
  if (open_layers::is_front(ctx, id) && has_menu_key(ctx.input())) open.way.last_key = ctx.input().time;

  Menu menu{ctx, id, item, open, {}, {}};
  popout::Popout frame = popout;
  frame.frame = frames::menu();  // in the current theme's colours
  if (popout.frame) frame.frame->inner = popout.frame->inner;
  frame.width = std::max(frame.width, menu.width({}, count));  // some languages need more room than was asked for
  const bool stays = popout::show(ctx, frame, [&](Ui& ui) {
    name_layer(ui, WidgetDetails::Menu, "");
    const float room =
        ctx.screen_rect().height() - 2 * TO_WINDOW_EDGE - frame.frame->inner.top - frame.frame->inner.bottom;
    show_rows(ui, id, room, [&](Ui& ui) { menu.draw_level(ui, {}, count); });
    for (const Rect& submenu : menu.submenus) open_layers::count_as_inside(ui, submenu);
    for (const Rect& submenu : just_gone(ctx, open, menu.submenus)) open_layers::count_as_inside(ui, submenu);
  });
  return {stays && menu.chosen.empty(), std::move(menu.chosen)};
}

}
