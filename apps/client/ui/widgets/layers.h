#pragma once

#include <vector>

#include "toolkit/context.h"

// Questions about the floating layers.
namespace ui::layers {

// The visible foreground layers below that one, in paint order, without the area `except`. A window that raises itself
// raises them after it.
std::vector<toolkit::LayerId> foreground_below(const toolkit::Context&, toolkit::LayerId, toolkit::Id except);

struct VisibleLayer {
  toolkit::LayerId id;
  toolkit::Rect rect;
};
std::vector<VisibleLayer> visible_layers(const toolkit::Context&);  // those drawn through a transform aside

// One foreground or tooltip layer other than the area `except` hides the whole rectangle.
bool covered(const toolkit::Context&, const toolkit::Rect&, toolkit::Id except);

}
