#include "toolkit/containers.h"
#include "toolkit/covering.h"
#include "toolkit/groups.h"
#include "toolkit/region.h"
#include "toolkit/translate.h"
#include "toolkit/widgets.h"

namespace toolkit {

namespace {

constexpr float TITLE_HEIGHT = 28;
constexpr float CORNER = 16;   // the handle at the bottom right
constexpr float MOST = 0.75f;  // of the screen; a larger window hides the panels

struct WindowUse {
  bool is_last = false;           // it was used after whatever is behind it
  uint64_t since = 0, shown = 0;  // passes
};

// Returns how far the bar was dragged.
Vec2 draw_title_bar(Ui& ui, const Window& window) {
  Region& region = ui.region();
  const Response bar = ui.allocate({ui.available_width(), TITLE_HEIGHT}, Sense::drags());
  ui.painter().text(bar.rect.center(), CENTER, window.title, {region.style->text_size + 1},
                    region.style->visuals.noninteractive.foreground.colour);
  const Rect box = Rect::around({bar.rect.max.x - TITLE_HEIGHT / 2, bar.rect.center().y}, {TITLE_HEIGHT, TITLE_HEIGHT});
  const Response close = ui.interact(box, bar.id.with("close"), Sense::clicks());
  const Visuals& visuals = region.style->visuals;
  const LineStyle line{1.5f, (close.hovered() ? visuals.hovered : visuals.inactive).foreground.colour};
  const Rect cross = Rect::around(box.center(), {10, 10});
  ui.painter().segment(cross.min, cross.max, line);
  ui.painter().segment({cross.max.x, cross.min.y}, {cross.min.x, cross.max.y}, line);
  if (close.hand().describe(WidgetNode::Button, translate(ui.ctx(), "Close window")).clicked()) window.open = false;
  return bar.drag_delta();
}

bool hides_panels(const Rect& rect, const Rect& screen) {
  const Vec2 seen = rect.intersect(screen).size();
  return seen.x * seen.y > MOST * screen.width() * screen.height();
}

// Gives the keyboard to what was used last: the window, or what is behind it.
void share_keyboard(ContextState& state, LayerId layer, WindowUse& use, std::optional<LayerId> pressed) {
  const bool appears = use.shown + 1 < state.pass;
  const bool is_led_to = !use.is_last && state.focus.layer_of(state.focus.id()) == layer;
  use.shown = state.pass;
  if (appears || is_led_to || pressed == layer) {
    use.is_last = true;
    use.since = state.pass;
  } else if (pressed && pressed->order < Order::Foreground) {
    use.is_last = false;
  }
  if (use.is_last && state.focus.may_trap(layer)) state.focus.trap(layer);
}

// Whether the user closes the window with a key, or by going on to something that it hides.
bool is_left(Context& ctx, LayerId layer, WindowUse& use, bool hides_panels) {
  ContextState& state = state_of(ctx);
  const bool goes_on = use.is_last && panels_wanted_in(ctx) >= use.since;
  if (goes_on) {
    use.is_last = false;
    state.focus.leave(layer);
  }
  if (goes_on && hides_panels) return true;
  return state.focus.is_in_front(layer) && !state.popup.id.value && state.input.consume(Key::Escape);
}

}

void Window::show(Context& ctx, Body body) const {
  if (!open) return;
  ContextState& state = state_of(ctx);
  const LayerId layer{Order::Middle, id};
  Rect rect = Rect::around(ctx.screen_rect().center(), size);
  if (const auto kept = state.windows.find(id); kept != state.windows.end()) rect = kept->second;
  // While the program's own window is too small for it, it is shown smaller.
  const Vec2 kept_size = rect.size();
  rect.max = rect.min +
             Vec2{std::min(kept_size.x, ctx.screen_rect().width()), std::min(kept_size.y, ctx.screen_rect().height())};
  const PointerState& pointer = ctx.input().pointer;
  const auto pressed =
      pointer.any_pressed() && pointer.interact_pos ? ctx.layer_at(*pointer.interact_pos) : std::nullopt;
  if (pressed == layer) ctx.move_to_top(layer);

  auto& use = state.store.get_or_insert<WindowUse>(id);
  share_keyboard(state, layer, use, pressed);
  const bool hides = hides_panels(ctx.area_rect(id).value_or(rect), ctx.screen_rect());
  if (is_left(ctx, layer, use, hides)) {
    open = false;
    return;
  }
  if (hides) cover_panels(ctx);

  Vec2 moved{}, grown{};
  const Area area{.id = id, .pos = rect.min, .constrain = true};
  const Response response = area.show(ctx, [&](Ui& ui) {
    name_layer(ui, WidgetDetails::Plain, title);
    const Response framed = frame.show(ui, [&](Ui& ui) {
      const Vec2 inside =
          rect.size() - Vec2{frame.inner.left + frame.inner.right, frame.inner.top + frame.inner.bottom};
      if (inside.x > 0) ui.set_width(inside.x);
      if (inside.y > 0) ui.set_height(inside.y);
      moved = draw_title_bar(ui, *this);
      body(ui);
    });
    const Vec2 end = framed.rect.max;
    const Response grip = ui.interact({end - Vec2{CORNER, CORNER}, end}, id.with("__resize"), Sense::drags());
    grip.cursor(CursorShape::ResizeNwSe);
    grown = grip.drag_delta();
  });

  const Vec2 wanted = grown == Vec2{} ? kept_size : rect.size() + grown;
  state.windows[id] =
      Rect::from_size(response.rect.min + moved, {std::max(min_size.x, wanted.x), std::max(min_size.y, wanted.y)});
}

}
