#include <doctest/doctest.h>

#include "toolkit/containers.h"
#include "toolkit/testing.h"
#include "toolkit/ui.h"

namespace toolkit::testing {

namespace {

constexpr Rect ROW = Rect::from_size({100, 100}, {200, 40});
constexpr Rect BUTTON = Rect::from_size({260, 110}, {20, 20});
constexpr Vec2 ON_ROW{120, 120}, ON_BUTTON{270, 120}, OUTSIDE{500, 500};

struct Widget {
  Rect rect;
  Sense sense;
  bool enabled = true;
  Response last{};  // its response in the last frame
};

// Widgets at fixed places, later ones above earlier ones.
struct Screen {
  explicit Screen(std::vector<Widget> widgets) : widgets(std::move(widgets)) {
    frame();
    harness.move(OUTSIDE);
    frame();
  }

  void frame() {
    harness.frame([&](Context& ctx) {
      CentralPanel{}.show(ctx, [&](Ui& ui) {
        for (size_t i = 0; i < widgets.size(); ++i)
          ui.enabled_if(widgets[i].enabled, [&](Ui& ui) {
            widgets[i].last = ui.interact(widgets[i].rect, Id::of("widget", i), widgets[i].sense);
          });
      });
    });
  }
  void move(Vec2 to) {
    harness.move(to);
    frame();
  }
  void click(Vec2 at, PointerButton button = PointerButton::Primary) {
    harness.move(at);
    harness.press(button);
    harness.release(button);
    frame();
  }
  const Response& operator[](size_t i) const { return widgets[i].last; }

  Harness harness;
  std::vector<Widget> widgets;
};

}

TEST_CASE("the topmost widget is hovered, the row below it still contains the pointer") {
  Screen screen({{ROW, Sense::clicks()}, {ROW, Sense::hover()}, {BUTTON, Sense::clicks()}});
  screen.move(ON_ROW);
  CHECK(screen[0].hovered());
  CHECK(screen[1].hovered());
  CHECK_FALSE(screen[2].contains_pointer());

  screen.move(ON_BUTTON);
  CHECK(screen[2].hovered());
  CHECK_FALSE(screen[0].hovered());
  CHECK(screen[0].contains_pointer());

  screen.harness.press();
  screen.frame();
  CHECK(screen[2].down());
  CHECK_FALSE(screen[1].hovered());
}

TEST_CASE("a press and release within one frame click the widget under them") {
  Screen screen({{ROW, Sense::clicks()}, {BUTTON, Sense::clicks()}});
  screen.click(ON_BUTTON);
  CHECK(screen[1].clicked());
  CHECK_FALSE(screen[0].clicked());
  CHECK(screen[0].clicked_within());
  CHECK_FALSE(screen[0].clicked_elsewhere());
  CHECK(screen.harness.ctx().input().pointer.any_click());
  screen.frame();
  CHECK_FALSE(screen[1].clicked());
  CHECK_FALSE(screen.harness.ctx().input().pointer.any_click());

  screen.click(ON_ROW, PointerButton::Secondary);
  CHECK(screen[0].secondary_clicked());
  CHECK_FALSE(screen[0].clicked());
  screen.click(OUTSIDE);
  CHECK(screen[0].clicked_elsewhere());
}

TEST_CASE("a click needs the same widget, a steady hand and a short time") {
  struct Case {
    Vec2 release_at;
    double held;
    bool clicked;
  };
  const Case cases[] = {
      {ON_ROW + Vec2{6, 0}, 0.1, true},
      {ON_ROW + Vec2{6.01f, 0}, 0.1, false},
      {ON_ROW, 0.9, false},
      {OUTSIDE, 0.1, false},
  };
  for (const auto& [release_at, held, clicked] : cases) {
    Screen screen({{ROW, Sense::clicks()}});
    screen.move(ON_ROW);
    screen.harness.press();
    screen.frame();
    screen.harness.advance(held);
    screen.harness.move(release_at);
    screen.harness.release();
    screen.frame();
    CHECK(screen[0].clicked() == clicked);
  }
}

TEST_CASE("two quick clicks on one widget are a double click") {
  Screen screen({{ROW, Sense::clicks()}, {BUTTON, Sense::clicks()}});
  screen.click(ON_ROW);
  CHECK_FALSE(screen[0].double_clicked());
  screen.click(ON_ROW);
  CHECK(screen[0].double_clicked());

  screen.harness.advance(1);
  screen.click(ON_ROW);
  screen.click(ON_BUTTON);
  CHECK_FALSE(screen[1].double_clicked());
  screen.harness.advance(0.4);
  screen.click(ON_BUTTON);
  CHECK_FALSE(screen[1].double_clicked());
}

TEST_CASE("what only drags is dragged from the press on, what also clicks after six points") {
  struct Case {
    Sense sense;
    Vec2 first;  // movement before the drag starts
  };
  for (const auto& [sense, first] : {Case{Sense::drags(), {}}, Case{Sense::click_and_drag(), {7, 0}}}) {
    Screen screen({{ROW, sense}});
    screen.move(ON_ROW);
    screen.harness.press();
    screen.frame();
    CHECK(screen[0].drag_started() == (first == Vec2{}));
    screen.move(ON_ROW + Vec2{7, 0});
    CHECK(screen[0].dragged());
    CHECK(screen[0].drag_started() == (first != Vec2{}));
    CHECK(screen[0].drag_delta() == Vec2{7, 0});
    screen.move(OUTSIDE);
    CHECK(screen[0].hovered());
    CHECK(screen[0].drag_delta() == OUTSIDE - ON_ROW - Vec2{7, 0});
    screen.harness.release();
    screen.frame();
    CHECK(screen[0].drag_stopped());
    CHECK_FALSE(screen[0].clicked());
    screen.frame();
    CHECK_FALSE(screen[0].drag_stopped());
  }
}

TEST_CASE("a resize handle covers the row below it, a button leaves the row its drag") {
  Screen handle({{ROW, Sense::clicks()}, {BUTTON, Sense::drags()}});
  handle.click(ON_BUTTON);
  CHECK_FALSE(handle[0].clicked());
  CHECK(handle[1].drag_started());

  Screen button({{ROW, Sense::click_and_drag()}, {BUTTON, Sense::clicks()}});
  button.move(ON_BUTTON);
  button.harness.press();
  button.frame();
  button.move(ON_BUTTON + Vec2{0, 8});
  CHECK(button[0].drag_started());
}

TEST_CASE("a disabled button answers nothing and lets no click through") {
  Screen screen({{ROW, Sense::clicks()}, {BUTTON, Sense::clicks(), false}});
  screen.click(ON_BUTTON);
  CHECK_FALSE(screen[0].clicked());
  CHECK_FALSE(screen[1].clicked());
  CHECK_FALSE(screen[1].hovered());
}

TEST_CASE("a button hears no click if it was disabled after the press") {
  for (const bool keeps_sense : {true, false}) {
    Screen screen({{BUTTON, Sense::clicks()}});
    screen.move(ON_BUTTON);
    screen.harness.press();
    screen.frame();
    screen.widgets[0] = {BUTTON, keeps_sense ? Sense::clicks() : Sense::hover(), !keeps_sense};
    screen.harness.release();
    screen.frame();
    CHECK_FALSE(screen[0].clicked());
  }
}

TEST_CASE("a finger held still is a secondary click") {
  Screen screen({{ROW, Sense::clicks()}});
  screen.harness.event(event::Touch{1, 1, event::Touch::Start, ON_ROW, {}});
  screen.harness.move(ON_ROW);
  screen.harness.press();
  screen.frame();
  CHECK(screen.harness.frame([](Context&) {}).redraw_after <= 0.8);
  screen.frame();
  screen.harness.advance(0.8);
  screen.frame();
  CHECK(screen[0].long_touched());
  CHECK(screen[0].secondary_clicked());
  screen.harness.release();
  screen.frame();
  CHECK_FALSE(screen[0].clicked());
}

TEST_CASE("a finger scrolls what it swipes over, and clicks or drags nothing there") {
  constexpr Rect UPRIGHT = Rect::from_size({110, 40}, {40, 100});  // as a slider for the volume
  const struct {
    Sense sense;
    Vec2 way;
    bool scrolls;
    Rect place = ROW;
  } CASES[]{{Sense::clicks(), {0, -20}, true},
            {Sense::clicks(), {20, 0}, true},
            {Sense::click_and_drag(), {3, -20}, true},
            {Sense::click_and_drag(), {20, 3}, false},
            {Sense::drags(), {0, -20}, false},
            {{.click = true, .drag = true}, {0, -20}, false},
            {Sense::click_and_drag(), {0, -20}, false, UPRIGHT}};
  for (const auto& [sense, way, scrolls, place] : CASES) {
    Screen screen({{place, sense}});
    Vec2 scrolled;
    bool is_dragged = false;
    const auto finger = [&](event::Touch::Phase phase, Vec2 at) {
      screen.harness.event(event::Touch{1, 1, phase, at, {}});
      screen.harness.move(at);
      if (phase == event::Touch::Start) screen.harness.press();
      if (phase == event::Touch::End) screen.harness.release();
      screen.frame();
      scrolled += screen.harness.ctx().input().scroll_delta;
      is_dragged |= screen[0].dragged();
      CHECK_FALSE(screen[0].clicked());
    };
    finger(event::Touch::Start, ON_ROW);
    for (int step = 1; step <= 3; ++step) finger(event::Touch::Move, ON_ROW + way * float(step));
    finger(event::Touch::End, ON_ROW + way * 3.f);
    CHECK(scrolled == (scrolls ? way * 3.f : Vec2{}));
    CHECK(is_dragged == !scrolls);
  }
}

TEST_CASE("contents lie above a region that begins to sense clicks after them") {
  Harness harness;
  bool inner = false, outer = false;
  const auto draw = [&](Context& ctx) {
    CentralPanel{}.show(ctx, [&](Ui& ui) {
      const Response card = Frame{.inner = Margin::same(20)}.show(ui, [&](Ui& ui) {
        inner |= ui.allocate({50, 50}, Sense::clicks()).describe(WidgetNode::Button, "inner").clicked();
      });
      outer |= card.interact(Sense::clicks()).describe(WidgetNode::Other, "card").clicked();
    });
  };
  harness.click("inner", draw);
  CHECK(inner);
  CHECK_FALSE(outer);
  harness.move(harness.find("card")->rect.min + Vec2{3, 3});
  harness.press();
  harness.release();
  harness.frame(draw);
  CHECK(outer);
}

TEST_CASE("the wheel hands out a notch over several frames, in full") {
  Screen screen({});
  screen.harness.ctx().set_line_speed(80);
  screen.harness.event(event::Wheel{.lines = true, .delta = {0, -2}});
  Vec2 sum;
  int frames = 0;
  for (; frames < 30; ++frames) {
    screen.frame();
    if (screen.harness.ctx().input().scroll_delta == Vec2{}) break;
    sum += screen.harness.ctx().input().scroll_delta;
  }
  CHECK(sum.y == doctest::Approx(-160));
  CHECK(frames > 2);

  screen.harness.event(event::Wheel{.lines = false, .delta = {0, 30}, .modifiers = {.shift = true}});
  screen.frame();
  CHECK(screen.harness.ctx().input().scroll_delta == Vec2{30, 0});
}

}
