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

void pass_on_words(Context& ctx, LayerId layer) {
  state_of(ctx).focus.pass_on_words(layer);
}

void take_words(Context& ctx, Id field, const Rect& part) {
  state_of(ctx).focus.take_words(field, part);
}

void keep_focus_from_returning(Context& ctx) {
  state_of(ctx).focus.forget_lenders();
}

std::optional<LayerId> focused_layer(const Context& ctx) {
  Focus& focus = state_of(ctx).focus;
  return focus.layer_of(focus.id());
}

namespace {

const WidgetRecord* focused_widget(const Context& ctx) {
  ContextState& state = state_of(ctx);
  const auto focused = ctx.focused();
  return focused ? (state.in_pass ? state.before : state.now).find(*focused) : nullptr;
}

}

bool is_typing(const Context& ctx) {
  const WidgetRecord* widget = focused_widget(ctx);
  return widget && widget->takes_text;
}

bool is_typing_password(const Context& ctx) {
  const WidgetRecord* widget = focused_widget(ctx);
  return widget && widget->hides_text;
}

bool writes_text(const Event& event) {
  return std::holds_alternative<event::Text>(event) || std::holds_alternative<event::ImePreedit>(event) ||
         std::holds_alternative<event::ImeCommit>(event);
}

}
