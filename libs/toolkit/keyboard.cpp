#include "toolkit/keyboard.h"

#include "toolkit/inside.h"

namespace toolkit {

void trap_focus(Context& ctx, LayerId layer) {
  state_of(ctx).focus.trap(layer);
}

void step_focus(Context& ctx, LayerId layer, bool backwards) {
  state_of(ctx).focus.move(backwards, layer);
}

std::optional<LayerId> focused_layer(const Context& ctx) {
  Focus& focus = state_of(ctx).focus;
  return focus.layer_of(focus.id());
}

}
