#include "ui/widgets/popout.h"

#include <algorithm>
#include <vector>

#include "toolkit/groups.h"
#include "ui/widgets/open_layers.h"

namespace ui::popout {

namespace {

constexpr float TO_WINDOW_EDGE = 8;

enum class Wish : uint8_t { Close };

struct Spot {
  Vec2 pos;
  Align2 pivot;
};

// A popout moves to the other side of its opener if the wished side has too little room and the other one has more.
bool turns_over(float wished_room, float other_room, float needed) {
  return wished_room < needed && other_room > wished_room;
}

Spot beside(const Popout& popout, const Rect& opener, Vec2 size, const Rect& room) {
  const float gap = popout.opener ? popout.gap : 0;
  const float above = opener.min.y - gap - room.min.y, below = room.max.y - opener.max.y - gap;
  const float left = opener.min.x - gap - room.min.x, right = room.max.x - opener.max.x - gap;
  Side side = popout.side;
  if (side == Side::Below && turns_over(below, above, size.y))
    side = Side::Above;
  else if (side == Side::Above && turns_over(above, below, size.y))
    side = Side::Below;
  else if (side == Side::Right && turns_over(right, left, size.x))
    side = Side::Left;
  else if (side == Side::Left && turns_over(left, right, size.x))
    side = Side::Right;
  switch (side) {
  case Side::Above:
    return {{opener.min.x, opener.min.y - gap}, LEFT_BOTTOM};
  case Side::Right:
    return {{opener.max.x + gap, opener.min.y}, LEFT_TOP};
  case Side::Left:
    return {{opener.min.x - gap, opener.min.y}, RIGHT_TOP};
  case Side::Corner:
    return {popout.at, LEFT_TOP};
  case Side::Below:
  case Side::Centre:
    break;
  }
  return {{opener.min.x, opener.max.y + gap}, LEFT_TOP};
}

Spot place(const Popout& popout, Vec2 size, const Rect& screen) {
  if (popout.side == Side::Centre) return {screen.center(), CENTER};
  const Rect room = screen.grown(-TO_WINDOW_EDGE);
  Spot spot = beside(popout, popout.opener.value_or(Rect{popout.at, popout.at}), size, room);
  const Rect rect = Rect::anchored(spot.pos, size, spot.pivot);
  const Vec2 inside{std::max(room.min.x, std::min(rect.min.x, room.max.x - size.x)),
                    std::max(room.min.y, std::min(rect.min.y, room.max.y - size.y))};
  spot.pos += inside - rect.min;
  return spot;
}

open_layers::Kind kind_of(const Popout& popout) {
  constexpr uint8_t UNREADABLE = 200;
  using open_layers::Kind;
  return popout.dim == 0 ? Kind::Popout : popout.dim < UNREADABLE ? Kind::Dialog : Kind::Cover;
}

}

bool show(Context& ctx, const Popout& popout, Body body) {
  const Id id = Id::of(popout.id);
  const open_layers::Turn turn = open_layers::enter(ctx, id, kind_of(popout));
  std::optional<Response> backdrop;
  if (popout.dim > 0) backdrop = open_layers::paint_backdrop(ctx, id, popout.dim);

  const Spot spot = place(popout, ctx.area_rect(id).value_or(Rect{}).size(), ctx.screen_rect());
  const Area area{.id = id, .order = Order::Foreground, .pos = spot.pos, .pivot = spot.pivot};
  const Frame frame = popout.frame.value_or(frames::popout());
  const Response shown = area.show(ctx, [&](Ui& ui) {
    name_layer(ui, WidgetDetails::Dialog, "");  // a screen reader says its first text, unless the body sets a name
    frame.show(ui, [&](Ui& ui) {
      const float width = std::min(popout.width, ctx.screen_rect().width() - 2 * TO_WINDOW_EDGE);
      if (popout.width > 0) ui.set_width(width - frame.inner.left - frame.inner.right);
      body(ui);
    });
  });
  if (backdrop) ctx.set_sublayer(backdrop->layer, shown.layer);

  std::vector<Rect> inside{shown.rect};
  if (popout.opener) inside.push_back(*popout.opener);
  if (open_layers::heard<Wish>(ctx, id) || open_layers::closed_by_escape(ctx, turn)) return false;
  if (turn.is_typed_in && !popout.closes_outside) open_layers::note_words(ctx);
  if (!popout.closes_outside) return true;
  return backdrop ? !open_layers::closed_by_click(ctx, turn, *backdrop)
                  : !open_layers::closed_by_press(ctx, turn, inside);
}

void close(Ui& ui) {
  open_layers::say(ui, Wish::Close);
}

}
