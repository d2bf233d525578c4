#include "ui/widgets/menu.h"

#include <algorithm>
#include <vector>

#include "style/fonts.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/open_layers.h"

namespace ui::menu {

namespace {

constexpr float NARROWEST = 126, WIDEST = 302;
constexpr float TO_WINDOW_EDGE = 8;

// Which rows' submenus are open, from the first level on.
struct OpenPath {
  std::vector<size_t> rows;
  uint64_t seen = 0;
};

struct Menu {
  Context& ctx;
  Id id;
  FunctionRef<ItemView(Path)> item;
  OpenPath& open;
  std::vector<size_t> chosen;
  std::vector<Rect> submenus;

  void draw_level(Ui& ui, std::vector<size_t> path, size_t count);
  void draw_submenu(const std::vector<size_t>& path, size_t count, const Rect& row);
  float width(std::vector<size_t> path, size_t count) const;
};

// By the widest row.
float Menu::width(std::vector<size_t> path, size_t count) const {
  constexpr float ICON_ROOM = 28;
  float widest = 0;
  path.push_back(0);
  for (path.back() = 0; path.back() < count; ++path.back()) {
    const ItemView row = item(path);
    const auto text_width = [&](const Caption& text, const FontSpec& font) {
      return text.empty()
                 ? 0
                 : ctx.fonts().layout_unwrapped(text.shown(), font, drawcore::PLACEHOLDER_COLOUR)->rect.width();
    };
    float width = std::max(text_width(row.label, fonts::medium(14)), text_width(row.hint, fonts::plain(12)));
    if (*row.icon) width += ICON_ROOM;
    if (row.children > 0 || row.mark != Mark::None) width += ICON_ROOM;
    widest = std::max(widest, width);
  }
  return std::clamp(widest + 16 + 16, NARROWEST, WIDEST);
}

void Menu::draw_level(Ui& ui, std::vector<size_t> path, size_t count) {
  const size_t depth = path.size();
  ui.spacing() = {};
  path.push_back(0);
  std::optional<Rect> opener;
  for (size_t i = 0; i < count; ++i) {
    path.back() = i;
    const ItemView view = item(path);
    if (view.draw) {
      view.draw(ui);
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
                                    .hint = view.hint,
                                    .mark = view.mark,
                                    .on = opens ? is_open : view.on,
                                    .enabled = view.enabled,
                                    .danger = view.danger,
                                    .opens = opens});
    if (row.hovered() && !is_open) {
      open.rows.resize(std::min(open.rows.size(), depth));
      if (opens && view.enabled) open.rows.push_back(i);
      ctx.request_redraw();
    }
    if (row.clicked() && !opens) chosen = path;
    if (open.rows.size() > depth && open.rows[depth] == i) opener = row.rect;
  }
  if (!opener) return;
  path.back() = open.rows[depth];
  draw_submenu(path, item(path).children, *opener);
}

// To the right of its row, or to the left when there is no room.
void Menu::draw_submenu(const std::vector<size_t>& path, size_t count, const Rect& row) {
  constexpr float ASIDE = 12, UP = 8;
  const Rect screen = ctx.screen_rect().grown(-TO_WINDOW_EDGE);
  const float wide = width(path, count);
  const bool fits = row.max.x + ASIDE + wide < screen.max.x;
  const Id submenu = id.with("sub", path.size(), path.back());
  const float height = ctx.area_rect(submenu).value_or(Rect{}).height();
  const Vec2 pos{fits ? row.max.x + ASIDE : row.min.x - ASIDE - wide,
                 std::max(screen.min.y, std::min(row.min.y - UP, screen.max.y - height))};
  const Frame frame = frames::menu();
  const Response shown = Area{.id = submenu, .order = Order::Foreground, .pos = pos}.show(ctx, [&](Ui& ui) {
    frame.show(ui, [&](Ui& ui) {
      ui.set_width(wide - frame.inner.left - frame.inner.right);
      const float room = screen.height() - frame.inner.top - frame.inner.bottom;
      ScrollArea{.id = submenu.with("rows"), .max_size = {1e9f, room}, .shrink_x = false}.show(
          ui, [&](Ui& ui) { draw_level(ui, path, count); });
    });
  });
  submenus.push_back(shown.rect);
}

}

PathOutcome show_items(Context& ctx, const popout::Popout& popout, size_t count, FunctionRef<ItemView(Path)> item) {
  const Id id = Id::of(popout.id);
  auto& open = ctx.data().get_or_insert<OpenPath>(id);
  if (open.seen + 1 < ctx.frame_nr()) open.rows.clear();
  open.seen = ctx.frame_nr();

  Menu menu{ctx, id, item, open, {}, {}};
  popout::Popout frame = popout;
  if (!frame.frame) frame.frame = frames::menu();
  frame.width = std::max(frame.width, menu.width({}, count));  // some languages need more room than asked for
  const bool stays = popout::show(ctx, frame, [&](Ui& ui) {
    const float room =
        ctx.screen_rect().height() - 2 * TO_WINDOW_EDGE - frame.frame->inner.top - frame.frame->inner.bottom;
    ScrollArea{.id = id.with("rows"), .max_size = {1e9f, room}, .shrink_x = false}.show(
        ui, [&](Ui& ui) { menu.draw_level(ui, {}, count); });
    for (const Rect& submenu : menu.submenus) open_layers::count_as_inside(ui, submenu);
  });
  return {stays && menu.chosen.empty(), std::move(menu.chosen)};
}

}
