#include "ui/widgets/layers.h"

namespace ui::layers {

using namespace toolkit;

std::vector<VisibleLayer> visible_layers(const Context& ctx) {
  std::vector<VisibleLayer> visible;
  for (const LayerId id : ctx.layer_order()) {
    const bool floats = id.order == Order::Middle || id.order == Order::Foreground || id.order == Order::Tooltip;
    if (!floats || !ctx.layer_visible(id, true, true)) continue;
    if (const auto rect = ctx.area_rect(id.id)) visible.push_back({id, *rect});
  }
  return visible;
}

}
