#include <algorithm>

#include "toolkit/containers.h"
#include "toolkit/region.h"

namespace toolkit {

namespace {

Vec2 corner(const Rect& rect, Align2 which) {
  return rect.min + rect.size() * Vec2{float(which.x) / 2, float(which.y) / 2};
}

// If the area is too large, its right and bottom edges are cut off, since people read the beginning first.
Rect moved_inside(const Rect& rect, const Rect& screen) {
  const Vec2 min{std::max(screen.min.x, std::min(rect.min.x, screen.max.x - rect.width())),
                 std::max(screen.min.y, std::min(rect.min.y, screen.max.y - rect.height()))};
  return Rect::from_size(min, rect.size());
}

Rect place(const Area& area, const Rect& last, const Rect& screen) {
  Rect rect = Rect::from_size(last.min, last.size());
  if (area.anchor)
    rect = Rect::anchored(corner(screen, area.anchor->first) + area.anchor->second, last.size(), area.anchor->first);
  else if (area.pos)
    rect = Rect::anchored(*area.pos, last.size(), area.pivot);
  return area.constrain ? moved_inside(rect, screen) : rect;
}

}

Response Area::show(Context& ctx, Body body) const {
  ContextState& state = state_of(ctx);
  const LayerId layer{order, id};
  const Layer& area = state.begin_area(layer, interactable);
  const Rect screen = ctx.screen_rect();
  const Rect last = area.measured ? area.rect : Rect{};
  Rect rect = place(*this, last, screen);

  Region root(state, id, layer, Rect::everything(), {}, Layout::column());
  rect.min = {root.snap(rect.min.x), root.snap(rect.min.y)};
  root.max = Rect::from_size(rect.min, screen.size());
  root.cursor = root.start();
  root.at_least({0, 0});
  const Response response = root.run(root, body);

  // If the area is placed by its middle or its far side, it is now in the wrong place. So draw it again with the new
  // size.
  const Vec2 size = response.rect.size();
  const Rect wanted = place(*this, Rect::from_size(last.min, size), screen);
  const Vec2 off = wanted.min - rect.min;
  if (!area.sizing && std::max(std::abs(off.x), std::abs(off.y)) >= 1) ctx.request_discard("an area changed its size");
  state.end_area(layer, response.rect);
  return response;
}

}
