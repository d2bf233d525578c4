/*
 * Runs autoscroll on a headless client and watches a scroll offset, the painted mark and the
 * events left after filtering. Each frame of Screen keeps the order the feature depends on:
 * filter_input on the raw events, step before drawing, the list itself, then finish_frame. The
 * test cases feed in presses and moves, let frames pass and check what remains.
 */
#include <doctest/doctest.h>

#include "testing/client.h"
#include "ui/main_frame/autoscroll.h"
#include "ui/widgets/names.h"

namespace ui::main_frame {
namespace {

constexpr Vec2 MARK{100, 300};

// A list as high as the window, scrolled by 1000 points, and the events that the interface gets to see.
struct Screen {
  testing::Client client;
  float length = 5000;
  float offset = 0;
  std::vector<Event> seen;

  Screen() {
    frame();
    // Stored after a first frame, so the test cases start from offset 1000 with room to scroll
    // both ways.
    client.screen.ctx().data().set(Id::of("list"), ScrollState{{0, 1000}});
  }

  void frame(std::vector<Event> events = {}) {
    RawInput input{.events = std::move(events)};
    autoscroll::filter_input(client.app, input);
    // Copied after the filter has edited the list in place, so seen holds just what the interface
    // receives.
    seen = input.events;
    for (Event& event : input.events) client.screen.event(event);
    client.screen.frame([&](Context& ctx) {
      autoscroll::step(client.app, ctx);
      CentralPanel{}.show(ctx, [&](Ui& ui) {
        const ScrollArea area{.id = Id::of("list"), .shrink_y = false};
        offset = area.show(ui, [&](Ui& ui) { ui.allocate({100, length}); }).offset.y;
      });
      autoscroll::finish_frame(client.app, ctx);
    });
  }
  void frames(int n) {
    while (n-- > 0) frame();
  }

  // The mark counts as present if the autoscroll layer painted any shape in the latest frame.
  bool has_mark() { return !client.screen.shapes({Order::Debug, Id::of("autoscroll")}).empty(); }
};

event::PointerPress press(PointerButton button, bool down, Vec2 at = MARK) {
  return {at, button, down, {}};
}

template <class E> bool holds(const std::vector<Event>& events) {
  return std::ranges::any_of(events, [](const Event& event) { return std::holds_alternative<E>(event); });
}

}

TEST_CASE("autoscroll: a middle click scrolls on until the next click, which nobody else sees") {
  Screen screen;
  screen.frame({press(PointerButton::Middle, true), press(PointerButton::Middle, false)});
  screen.frames(3);
  CHECK(screen.has_mark());
  CHECK(screen.offset == 1000);

  screen.frame({event::PointerMoved{MARK + Vec2{0, 100}}});
  CHECK(screen.seen.empty());
  screen.frames(61);
  // From 1000, one second adds 201 points for a pointer 100 below the mark. The relative tolerance
  // allows about 24 points either way.
  CHECK(screen.offset == doctest::Approx(1201).epsilon(0.02));  // one second at 201 points a second

  screen.frame({press(PointerButton::Primary, true), press(PointerButton::Primary, false)});
  CHECK(!holds<event::PointerPress>(screen.seen));
  // The click that ends the scrolling is swallowed, yet a move gets through in the same frame, so
  // the interface learns where the pointer is.
  CHECK(holds<event::PointerMoved>(screen.seen));
  const float stopped = screen.offset;
  screen.frames(5);
  CHECK(screen.offset == stopped);
  CHECK(!screen.has_mark());
}

TEST_CASE("autoscroll: dragged with the button held, it ends with the release") {
  Screen screen;
  screen.frame({press(PointerButton::Middle, true)});
  screen.frames(3);
  screen.frame({event::PointerMoved{MARK - Vec2{0, 200}}});
  screen.frames(10);
  CHECK(screen.offset < 1000);
  screen.frame({press(PointerButton::Middle, false)});
  screen.frames(2);
  CHECK(!screen.has_mark());
}

TEST_CASE("autoscroll: where nothing scrolls, the pointer is free again after two frames") {
  Screen screen;
  screen.length = 10;
  // Lays out the shortened list before the press, so nothing under the mark can scroll.
  screen.frame();
  screen.frame({press(PointerButton::Middle, true)});
  screen.frames(2);
  CHECK(!screen.has_mark());
  screen.frame({event::PointerMoved{{5, 5}}});
  CHECK(holds<event::PointerMoved>(screen.seen));
}

}
