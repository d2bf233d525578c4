#include "ui/widgets/tooltips.h"

#include "style/fonts.h"
#include "style/palette.h"
#include "ui/widgets/label.h"

namespace ui {

const Response& tooltip(const Response& response, const Caption& caption) {
  if (caption.empty()) return response;
  return response.tooltip([&](Ui& ui) { label(ui, caption, fonts::medium(14), palette::current().header_primary); });
}

namespace {

constexpr Colour DARK{17, 15, 14, 255};  // in every theme
constexpr float GAP = 8, POINTER = 6;

struct Spot {
  Vec2 pos;
  Align2 pivot;
};

Spot beside(const Rect& widget, popout::Side side) {
  const Vec2 middle = widget.center();
  switch (side) {
  case popout::Side::Above:
    return {{middle.x, widget.min.y - GAP}, CENTER_BOTTOM};
  case popout::Side::Left:
    return {{widget.min.x - GAP, middle.y}, RIGHT_CENTER};
  case popout::Side::Right:
    return {{widget.max.x + GAP, middle.y}, LEFT_CENTER};
  default:
    break;
  }
  return {{middle.x, widget.max.y + GAP}, CENTER_TOP};
}

void paint_pointer(Painter painter, const Rect& frame, const Rect& widget, popout::Side side) {
  const Vec2 to = widget.center();
  if (side == popout::Side::Right || side == popout::Side::Left) {
    const bool at_left = side == popout::Side::Right;
    const float edge = at_left ? frame.min.x : frame.max.x, out = at_left ? -1 : 1;
    painter.polygon({{edge + out * (POINTER - 1), to.y}, {edge - out, to.y - POINTER}, {edge - out, to.y + POINTER}},
                    DARK);
  } else {
    const bool at_top = side == popout::Side::Below;
    const float edge = at_top ? frame.min.y : frame.max.y, out = at_top ? -1 : 1;
    painter.polygon({{to.x, edge + out * (POINTER - 1)}, {to.x - POINTER, edge - out}, {to.x + POINTER, edge - out}},
                    DARK);
  }
}

}

void side_tooltip(Ui& ui, const Response& response, popout::Side side, const Caption& caption,
                  FunctionRef<void(Ui&)> more) {
  if (!response.contains_pointer() || ui.input().pointer.any_down()) return;
  const Spot spot = beside(response.rect, side);
  const Area area{.id = Id::of("side_tooltip"),
                  .order = Order::Tooltip,
                  .pos = spot.pos,
                  .pivot = spot.pivot,
                  .interactable = false,
                  .constrain = true};
  const Frame frame{.inner = Margin::xy(12, 8),
                    .corners = CornerRadii::same(8),
                    .fill = DARK,
                    .line = {1, palette::current().border},
                    .shadow = {.offset = {0, 4}, .blur = 12, .colour = palette::black(90)}};
  area.show(ui.ctx(), [&](Ui& ui) {
    const Response shown = frame.show(ui, [&](Ui& ui) {
      if (!caption.empty()) label(ui, caption, fonts::bold(14), palette::WHITE);
      more(ui);
    });
    paint_pointer(ui.painter(), shown.rect, response.rect, side);
  });
}

}
