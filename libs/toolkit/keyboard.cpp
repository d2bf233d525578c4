#include "toolkit/keyboard.h"

#include "toolkit/inside.h"

namespace toolkit {

void trap_focus(Context& ctx, LayerId layer) {
  state_of(ctx).focus.trap(layer);
}

bool is_focus_trapped_in(const Context& ctx, LayerId layer) {
  return state_of(ctx).focus.is_trapped_in(layer);
}

bool is_window_in_use(const Context& ctx) {
  return state_of(ctx).focus.is_in_window();
}

void step_focus(Context& ctx, LayerId layer, bool backwards) {
  state_of(ctx).focus.move(backwards, layer.id);
}

void move_focus(Context& ctx, Id id) {
  state_of(ctx).focus.move_to(id);
}

void pass_on_words(Context& ctx, LayerId layer) {
  ContextState& state = state_of(ctx);
  state.focus.pass_on_words(layer, state.pointer.last_clicked());
}

void return_words(Context& ctx, LayerId layer) {
  ContextState& state = state_of(ctx);
  const WidgetRecord* clicked = state.before.find(state.pointer.last_clicked());
  if (!clicked || !clicked->sense.focusable) state.focus.return_words(layer);
}

void take_words(Context& ctx, Id field, const Rect& part) {
  state_of(ctx).focus.take_words(field, part);
}

void hold_words(Context& ctx) {
  ContextState& state = state_of(ctx);
  if (is_typing(ctx)) state.focus.set_writing(false);  // the form was sent
  if (is_typing_password(ctx)) return;                 // nothing else may get the rest of it
  state.held_words.wait = true;
  state.focus.count_lost_letters();
  state.held_words.take(state.input, !ctx.focused());
}

void HeldWords::take(InputState& input, bool is_writing) {
  std::erase_if(input.events, [&](const Event& event) {
    const auto* text = std::get_if<event::Text>(&event);
    const auto* press = std::get_if<event::KeyPress>(&event);
    const bool corrects = press && press->pressed && press->key == Key::Backspace;
    const bool begins = text && (is_writing || text->text != " ");
    if (events.empty() ? !begins : !text && !corrects) return false;
    events.push_back(event);
    return true;
  });
}

bool keys_wait(const Context& ctx) {
  return state_of(ctx).focus.waits();
}

void keep_writing(Context& ctx) {
  if (is_typing(ctx)) state_of(ctx).focus.set_writing(true);
}

void hold_enter(Context& ctx) {
  ContextState& state = state_of(ctx);
  state.input.consume(Key::Enter);
  state.held_keys.hold_enter(state.input.time);
}

void keep_focus_from_returning(Context& ctx) {
  state_of(ctx).focus.keep_from_returning();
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
