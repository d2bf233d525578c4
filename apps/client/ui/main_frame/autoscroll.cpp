#include "ui/main_frame/autoscroll.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <utility>
#include <vector>

#include "calls/hotkey.h"
#include "toolkit/context.h"

namespace ui::main_frame::autoscroll {
namespace {

using namespace toolkit;

constexpr float DEAD_ZONE = 15;  // to each side of the mark
constexpr float LONGEST_STEP = 0.1f;
constexpr int PROBES = 2;  // one in each direction, so that an area that is already at one end is found, too

struct Axes {
  bool x = false, y = false;
};

struct Autoscroll {
  bool on = false, moving = false;
  Vec2 origin, pointer;
  bool pointer_gone = false;
  enum Hold : uint8_t { Held, Dragged, Clicked } hold = Held;

  // The first frames scroll by less than anybody can see, to find out in which directions the area under the mark can
  // scroll.
  int probes = 0;
  float probe = 0;
  Axes answered;
  std::optional<Axes> axes;  // none: not known yet

  double last_time = 0;
  std::optional<Event> pending;                // for the next frame, before its own events
  std::optional<PointerButton> hidden_button;  // its press ended the scrolling, so its release is hidden, too
  static constexpr auto lives = app::Lives::Program;
};

// The event that tells the interface where the pointer is once the scrolling has ended.
Event where_it_is(const Autoscroll& scroll) {
  if (scroll.pointer_gone) return event::PointerGone{};
  return event::PointerMoved{scroll.pointer};
}

struct Filter {
  Autoscroll& scroll;
  std::vector<Event>& kept;

  void start(Vec2 at) {
    scroll = {.on = true, .origin = at, .pointer = at, .hidden_button = scroll.hidden_button};
    kept.push_back(event::PointerMoved{at});
  }

  void stop() {
    scroll.on = false;
    kept.push_back(where_it_is(scroll));
  }

  // Each `take` returns whether the event goes on to the interface.
  bool take(const event::PointerMoved& move) {
    if (!scroll.on) return true;
    scroll.pointer = move.pos;
    scroll.pointer_gone = false;
    const Vec2 way = move.pos - scroll.origin;
    const bool beyond = std::abs(way.x) > DEAD_ZONE || std::abs(way.y) > DEAD_ZONE;
    if (scroll.hold == Autoscroll::Held && beyond) scroll.hold = Autoscroll::Dragged;
    return false;
  }

  bool take(const event::PointerGone&) {
    if (scroll.on) scroll.pointer_gone = true;
    return !scroll.on;
  }

  bool take(const event::PointerPress& press) {
    const bool middle = press.button == PointerButton::Middle && !hotkey::takes_middle_button();
    if (press.pressed) {
      if (scroll.on) {
        if (!middle) scroll.hidden_button = press.button;
        stop();
        return false;
      }
      if (middle) start(press.pos);
      return !middle;
    }
    if (scroll.hidden_button == press.button) {
      scroll.hidden_button.reset();
      return false;
    }
    if (scroll.on && scroll.hold == Autoscroll::Dragged)
      stop();
    else if (scroll.on && middle)
      scroll.hold = Autoscroll::Clicked;
    return !middle;
  }

  bool take(const event::KeyPress& key) {
    if (!scroll.on || key.key != Key::Escape || !key.pressed) return true;
    stop();
    return false;
  }

  bool take(const event::WindowFocus& focus) {
    if (scroll.on && !focus.focused) stop();
    return true;
  }

  bool take(const auto&) { return true; }
};

// Points per second.
float speed(float distance) {
  constexpr float EXPONENT = 2.2f, FACTOR = 0.008f;
  if (std::abs(distance) <= DEAD_ZONE) return 0;
  return std::copysign(std::pow(std::abs(distance), EXPONENT) * FACTOR, distance);
}

void ask_who_scrolls(Autoscroll& scroll, Context& ctx) {
  scroll.probe = scroll.probes++ == 0 ? 1e-30f : -1e-30f;
  ctx.input().scroll_delta += Vec2{scroll.answered.x ? 0 : scroll.probe, scroll.answered.y ? 0 : scroll.probe};
  ctx.request_redraw();
}

// An area that scrolls takes the movement out of the input. False: it isn't known yet, or nothing scrolls here.
bool hear_who_scrolls(Autoscroll& scroll, Context& ctx) {
  const Vec2 left = ctx.input().scroll_delta;
  scroll.answered.x |= left.x == 0;
  scroll.answered.y |= left.y == 0;
  const auto [x, y] = scroll.answered;
  if (!(x && y) && scroll.probes < PROBES) return false;
  if (x || y) {
    scroll.axes = scroll.answered;
    return true;
  }
  scroll.on = false;
  scroll.pending = where_it_is(scroll);
  ctx.request_redraw();
  return false;
}

CursorShape cursor(Axes axes, Vec2 way) {
  using enum CursorShape;
  constexpr CursorShape SHAPES[3][3] = {{ResizeNorthWest, ResizeNorth, ResizeNorthEast},
                                        {ResizeWest, AllScroll, ResizeEast},
                                        {ResizeSouthWest, ResizeSouth, ResizeSouthEast}};
  const auto place = [](bool moves, float distance) {
    return !moves || std::abs(distance) <= DEAD_ZONE ? 1 : distance > 0 ? 2 : 0;
  };
  const int x = place(axes.x, way.x), y = place(axes.y, way.y);
  if (x == 1 && y == 1 && axes.x != axes.y) return axes.x ? ResizeHorizontal : ResizeVertical;
  return SHAPES[y][x];
}

void paint_mark(Context& ctx, Vec2 at, Axes axes) {
  constexpr Colour DARK{64, 64, 64, 255}, RIM{150, 150, 150, 255}, FILL{248, 248, 248, 240};
  constexpr float TIP = 10, FOOT = 5.5f, HALF = 4;
  Painter painter = ctx.painter({Order::Debug, Id::of("autoscroll")});
  painter.circle(at, 13, FILL, {1, RIM});
  painter.circle(at, 2, DARK);
  for (const float way : {-1.f, 1.f}) {
    if (axes.y)
      painter.polygon({at + Vec2{0, TIP} * way, at + Vec2{-HALF, FOOT} * way, at + Vec2{HALF, FOOT} * way}, DARK);
    if (axes.x)
      painter.polygon({at + Vec2{TIP, 0} * way, at + Vec2{FOOT, HALF} * way, at + Vec2{FOOT, -HALF} * way}, DARK);
  }
}

}

void filter_input(App& app, RawInput& input) {
  auto& scroll = app.state<Autoscroll>();
  std::vector<Event> kept;
  kept.reserve(input.events.size() + 1);
  if (auto pending = std::exchange(scroll.pending, {})) kept.push_back(std::move(*pending));
  Filter filter{scroll, kept};
  for (Event& event : input.events) {
    if (std::visit([&](const auto& what) { return filter.take(what); }, event)) kept.push_back(std::move(event));
  }
  input.events = std::move(kept);
}

void step(App& app, Context& ctx) {
  auto& scroll = app.state<Autoscroll>();
  if (!scroll.on) return;
  if (!scroll.axes) return ask_who_scrolls(scroll, ctx);

  const Vec2 way = scroll.pointer - scroll.origin;
  const Vec2 pace{scroll.axes->x ? speed(way.x) : 0, scroll.axes->y ? speed(way.y) : 0};
  const double now = ctx.input().time;
  const float seconds = scroll.moving ? std::clamp(float(now - scroll.last_time), 0.f, LONGEST_STEP) : 0;
  scroll.moving = pace != Vec2{};
  scroll.last_time = now;
  if (!scroll.moving) return;
  ctx.input().scroll_delta -= pace * seconds;
  ctx.request_redraw();
}

void finish_frame(App& app, Context& ctx) {
  auto& scroll = app.state<Autoscroll>();
  if (!scroll.on || (!scroll.axes && !hear_who_scrolls(scroll, ctx))) return;
  ctx.set_cursor(cursor(*scroll.axes, scroll.pointer - scroll.origin));
  paint_mark(ctx, scroll.origin, *scroll.axes);
}

}
