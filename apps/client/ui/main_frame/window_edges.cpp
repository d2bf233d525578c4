/*
 * Lets the user resize the window by its borders. The pointer's distance from the borders becomes
 * -1, 0 or 1 for each axis, and that pair picks a row of the table, which gives the cursor and the
 * edge to resize. The pair 0, 0 has no row, so nothing happens inside the window.
 */
#include "ui/main_frame/window_edges.h"

#include "local/prefs/appearance.h"
#include "toolkit/context.h"

namespace ui::main_frame {
namespace {

using namespace toolkit;

constexpr float REACH = 5;

struct Edge {
  int x, y;  // -1 left or top, 1 right or bottom
  ResizeEdge edge;
  CursorShape cursor;
};
constexpr Edge EDGES[] = {
    {-1, -1, ResizeEdge::NorthWest, CursorShape::ResizeNwSe}, {-1, 1, ResizeEdge::SouthWest, CursorShape::ResizeNeSw},
    {-1, 0, ResizeEdge::West, CursorShape::ResizeHorizontal}, {1, -1, ResizeEdge::NorthEast, CursorShape::ResizeNeSw},
    {1, 1, ResizeEdge::SouthEast, CursorShape::ResizeNwSe},   {1, 0, ResizeEdge::East, CursorShape::ResizeHorizontal},
    {0, -1, ResizeEdge::North, CursorShape::ResizeVertical},  {0, 1, ResizeEdge::South, CursorShape::ResizeVertical},
};

// A distance of 4 counts as the edge, 5 no longer does. If both ends are within reach, the left or
// top one wins.
int side(float from_start, float from_end) {
  return from_start < REACH ? -1 : from_end < REACH ? 1 : 0;
}

}

void watch_window_edges(App& app, Context& ctx) {
  const InputState& input = ctx.input();
  const auto& pointer = input.pointer;
  const bool fixed = input.window.maximized.value_or(false) || input.window.fullscreen.value_or(false);
  // The position is read below without another check, so a missing one must end the function here.
  if (fixed || app.state<prefs::Appearance>().windows_title_bar.value_or(false) || !pointer.latest_pos) return;

  const Vec2 from_start = *pointer.latest_pos - input.screen_rect.min;
  const Vec2 from_end = input.screen_rect.max - *pointer.latest_pos;
  const int x = side(from_start.x, from_end.x), y = side(from_start.y, from_end.y);
  for (const Edge& edge : EDGES) {
    if (edge.x != x || edge.y != y) continue;
    ctx.set_cursor(edge.cursor);
    if (pointer.pressed(PointerButton::Primary)) ctx.send({.kind = WindowCommand::BeginResize, .edge = edge.edge});
  }
}

}
