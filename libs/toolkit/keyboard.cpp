#include "toolkit/keyboard.h"

#include "toolkit/inside.h"

namespace toolkit {

void trap_focus(Context& ctx, LayerId layer) {
  state_of(ctx).focus.trap(layer);
}

bool is_focus_trapped_in(const Context& ctx, LayerId layer) {
  return state_of(ctx).focus.is_trapped_in(layer);
}

void step_focus(Context& ctx, LayerId layer, bool backwards) {
  state_of(ctx).focus.move(backwards, layer);
}

void move_focus(Context& ctx, Id id) {
  state_of(ctx).focus.move_to(id);
}

std::optional<LayerId> focused_layer(const Context& ctx) {
  Focus& focus = state_of(ctx).focus;
  return focus.layer_of(focus.id());
}

bool is_typing(const Context& ctx) {
  const auto focused = ctx.focused();
  const WidgetRecord* widget = focused ? state_of(ctx).before.find(*focused) : nullptr;
  return widget && widget->takes_text;
}

}
