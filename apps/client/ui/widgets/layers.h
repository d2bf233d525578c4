#pragma once

#include <vector>

#include "toolkit/context.h"

// Questions about the floating layers.
namespace ui::layers {

struct VisibleLayer {
  toolkit::LayerId id;
  toolkit::Rect rect;
};
std::vector<VisibleLayer> visible_layers(const toolkit::Context&);

}
