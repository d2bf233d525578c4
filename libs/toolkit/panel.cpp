#include <algorithm>

#include "toolkit/containers.h"
#include "toolkit/region.h"

namespace toolkit {

namespace {

constexpr float REACH_OF_HANDLE = 5;  // to each side of the edge

bool beside(Panel::Side side) {
  return side == Panel::Left || side == Panel::Right;
}

bool is_at_end(Panel::Side side) {
  return side == Panel::Right || side == Panel::Bottom;
}

float length(const Rect& rect, Panel::Side side) {
  return beside(side) ? rect.width() : rect.height();
}

// The panel's outer edge, which is on the window's edge.
float& outer_edge(Rect& rect, Panel::Side side) {
  Vec2& corner = is_at_end(side) ? rect.max : rect.min;
  return beside(side) ? corner.x : corner.y;
}

// The panel's edge that faces the middle of the window.
float& inner_edge(Rect& rect, Panel::Side side) {
  Vec2& corner = is_at_end(side) ? rect.min : rect.max;
  return beside(side) ? corner.x : corner.y;
}

Rect cut_off(Rect room, Panel::Side side, float size) {
  inner_edge(room, side) = outer_edge(room, side) + (is_at_end(side) ? -size : size);
  return room;
}

float distance_from_outside(Rect room, Panel::Side side, Vec2 pos) {
  const float inwards = (beside(side) ? pos.x : pos.y) - outer_edge(room, side);
  return is_at_end(side) ? -inwards : inwards;
}

// Also true in the pass in which the handle is released.
bool is_dragged(const ContextState& state, Id handle) {
  return state.pointer.drags(handle);
}

// Draws a frame that fills its rectangle, whatever its contents.
Response fill_with_frame(Region& parent, const Frame& frame, Id id, const Rect& rect, bool fit, bool beside,
                         Body body) {
  Region region(parent, id, rect, Layout::column());
  region.painter = parent.painter.with_clip(parent.painter.clip().intersect(rect));
  return parent.run(region, [&](Ui& ui) {
    frame.show(ui, [&](Ui& ui) {
      const Rect inside = ui.max_rect();
      ui.region().at_least({fit && beside ? 0 : inside.width(), fit && !beside ? 0 : inside.height()});
      body(ui);
    });
  });
}

// People read the middle before the panels at the right and the bottom, but it is drawn after them. This notes the
// right order. `last`: where those panels began.
void read_in_turn(ContextState& state, std::optional<PassPlace>& last, const PassPlace& begin, bool is_last) {
  const PassPlace end = state.place();
  if (last) {
    state.now.read_before.push_back({*last, begin, end});
    if (!is_last) last = {last->widget + end.widget - begin.widget, last->node + end.node - begin.node};
  } else if (is_last) {
    last = begin;
  }
}

// Reduces `room` by the panel's size.
Response show_panel(const Panel& panel, Region& parent, Rect& room, Body body) {
  ContextState& state = parent.state;
  const Panel::Side side = panel.side;
  const Id handle = Panel::resize_handle(panel.id);
  const auto last = state.store.get<PanelState>(panel.id);
  const bool remembers = last && (panel.resizable || panel.fit);

  float size = remembers ? length(last->rect, side) : panel.size;
  const bool dragged = panel.resizable && is_dragged(state, handle);
  if (dragged && state.input.pointer.interact_pos)
    size = parent.snap(distance_from_outside(room, side, *state.input.pointer.interact_pos));
  size = std::min(std::clamp(size, panel.min, std::max(panel.min, panel.max)), std::max(0.f, length(room, side)));
  size = parent.snap(size);  // an edge between two pixels would be half transparent

  // A panel that fits its contents may use all the room. It begins where it did in the last pass.
  Rect rect = cut_off(room, side, size);
  if (panel.fit && !is_at_end(side)) inner_edge(rect, side) = beside(side) ? room.max.x : room.max.y;
  Response response = fill_with_frame(parent, panel.frame, panel.id, rect, panel.fit, beside(side), body);
  if (panel.fit) {
    const float fitting = std::clamp(length(response.rect, side), panel.min, std::max(panel.min, panel.max));
    rect = cut_off(room, side, fitting);
    const bool starts_wrong = is_at_end(side) && std::abs(fitting - size) > 0.5f;
    if (starts_wrong) state.context->request_discard("a panel changed its size");
  }
  response.rect = rect;
  outer_edge(room, side) = inner_edge(rect, side);
  state.store.set(panel.id, PanelState{rect});

  Rect edge = rect;
  outer_edge(edge, side) = inner_edge(rect, side);
  if (panel.line) {
    const LineStyle line = parent.style->visuals.noninteractive.outline;
    const float half = is_at_end(side) ? 0.5f : -0.5f;
    const Vec2 into_panel = beside(side) ? Vec2{half, 0} : Vec2{0, half};
    parent.painter.segment(edge.min + into_panel, edge.max + into_panel, {1, line.colour});
  }
  if (panel.resizable) {
    const Rect reach = beside(side) ? edge.grown(REACH_OF_HANDLE, 0) : edge.grown(0, REACH_OF_HANDLE);
    const Response grip = parent.respond(reach, handle, Sense::drags());
    if (grip.hovered() || dragged)
      state.context->set_cursor(beside(side) ? CursorShape::ResizeHorizontal : CursorShape::ResizeVertical);
  }
  return response;
}

Region window_region(ContextState& state, Id id) {
  return {state, id, PANEL_LAYER, state.context->screen_rect(), state.panel_room, Layout::column()};
}

}

Response Panel::show(Context& ctx, Body body) const {
  ContextState& state = state_of(ctx);
  Region window = window_region(state, id.with("window"));
  const PassPlace begin = state.place();
  const Response response = show_panel(*this, window, state.panel_room, body);
  read_in_turn(state, state.last_panels, begin, is_at_end(side));
  return response;
}

Response Panel::show(Ui& ui, Body body) const {
  Region& parent = ui.region();
  Rect room = parent.room();
  const PassPlace begin = parent.state.place();
  const Response response = show_panel(*this, parent, room, body);
  read_in_turn(parent.state, parent.last_panels, begin, is_at_end(side));
  parent.use(response.rect);
  parent.max = room;
  parent.cursor = parent.start();
  return response;
}

Response CentralPanel::show(Context& ctx, Body body) const {
  ContextState& state = state_of(ctx);
  const Id id = Id::of("central_panel");
  Region window = window_region(state, id.with("window"));
  const PassPlace begin = state.place();
  const Response response = fill_with_frame(window, frame, id, state.panel_room, false, false, body);
  read_in_turn(state, state.last_panels, begin, false);
  state.panel_room.min = state.panel_room.max;
  return response;
}

Response CentralPanel::show(Ui& ui, Body body) const {
  Region& parent = ui.region();
  const PassPlace begin = parent.state.place();
  const Response response = fill_with_frame(parent, frame, parent.next_region_id(), parent.room(), false, false, body);
  read_in_turn(parent.state, parent.last_panels, begin, false);
  parent.take(response.rect);
  return response;
}

}
