#include "ui/widgets/layers.h"

#include <algorithm>

namespace ui::layers {

using namespace toolkit;

std::vector<VisibleLayer> visible_layers(const Context& ctx) {
  std::vector<VisibleLayer> visible;
  for (const LayerId id : ctx.layer_order()) {
    const bool floats = id.order == Order::Middle || id.order == Order::Foreground || id.order == Order::Tooltip;
    if (!floats || !ctx.layer_visible(id, true, true) || ctx.layer_transformed(id)) continue;
    if (const auto rect = ctx.area_rect(id.id)) visible.push_back({id, *rect});
  }
  return visible;
}

bool covered(const Context& ctx, const Rect& rect, Id except) {
  return std::ranges::any_of(ctx.layer_order(), [&](LayerId id) {
    if (id.order != Order::Foreground && id.order != Order::Tooltip) return false;
    if (id.id == except || !ctx.layer_visible(id, false, true)) return false;
    const auto area = ctx.area_rect(id.id);
    return area && area->contains(rect);
  });
}

}
