#include <thread>

#include <doctest/doctest.h>

#include "toolkit/containers.h"
#include "toolkit/keyboard.h"
#include "toolkit/testing.h"
#include "toolkit/ui.h"

namespace toolkit::testing {

namespace {

constexpr double NEVER = 1e6;

}

TEST_CASE("a discarded pass is drawn again without its events") {
  Harness harness;
  int passes = 0, presses = 0;
  uint64_t first = 0;
  const auto draw = [&](Context& ctx) {
    if (++passes == 1) first = ctx.frame_nr();
    presses += ctx.input().consume(Key::Enter) + ctx.input().pointer.any_pressed();
    CHECK(ctx.input().pointer.down[0]);
    CHECK(ctx.input().key_down(Key::A));
    ctx.painter({Order::Middle, Id::of("list")}).circle({}, 1, {});
    if (passes == 1) {
      ctx.open_url("https://example.org");
      ctx.request_discard("heights changed");
      CHECK(ctx.will_discard());
    }
  };
  harness.press();
  harness.event(event::KeyPress{.key = Key::A, .pressed = true});
  harness.key(Key::Enter);
  const FrameOutput& frame = harness.frame(draw);
  CHECK(passes == 2);
  CHECK(presses == 2);
  CHECK(harness.ctx().frame_nr() == first + 1);
  CHECK(frame.shapes.size() == 1);
  CHECK(frame.platform.open_url->url == "https://example.org");
}

TEST_CASE("a discard asked for in the second pass becomes one more frame") {
  Harness harness;
  int passes = 0;
  const auto& frame = harness.frame([&](Context& ctx) {
    ++passes;
    ctx.request_discard("never settles");
  });
  CHECK(passes == 2);
  CHECK(frame.redraw_after == 0);
}

TEST_CASE("an area is measured before anybody sees it") {
  Harness harness;
  std::vector<bool> sizing;
  const auto draw = [&](Context& ctx) {
    Area{.id = Id::of("dialog"), .anchor = std::pair{CENTER, Vec2{}}}.show(ctx, [&](Ui& ui) {
      sizing.push_back(ui.sizing_pass());
      ui.painter().rect(ui.allocate({200, 100}).rect, {}, {255, 255, 255, 255});
    });
  };
  harness.frame(draw);
  CHECK(sizing == std::vector{true, false});
  const auto shapes = harness.shapes({Order::Middle, Id::of("dialog")});
  REQUIRE(shapes.size() == 1);
  CHECK(std::get<drawcore::shape::RectangleSpec>(shapes[0].shape.what).rect == Rect::around({640, 400}, {200, 100}));
  harness.frame(draw);
  CHECK(sizing.size() == 3);
}

TEST_CASE("input draws one frame more, then nothing until somebody asks") {
  Harness harness;
  const auto still = [](Context&) {};
  harness.frame(still);
  CHECK(harness.frame(still).redraw_after > NEVER);
  harness.move({10, 10});
  CHECK(harness.frame(still).redraw_after == 0);
  CHECK(harness.frame(still).redraw_after > NEVER);

  const auto waits = [](Context& ctx) {
    ctx.request_redraw_after(4);
    ctx.request_redraw_after(1);
  };
  CHECK(harness.frame(waits).redraw_after == doctest::Approx(1));
  harness.advance(0.5);
  CHECK(harness.frame(still).redraw_after == doctest::Approx(0.5 - 1. / 60).epsilon(0.01));
}

TEST_CASE("the lines that asked for a frame are its causes") {
  Harness harness;
  const auto line = std::source_location::current().line() + 1;
  harness.frame([](Context& ctx) { ctx.request_redraw(); });
  harness.frame([&](Context& ctx) {
    REQUIRE(ctx.redraw_causes().size() == 1);
    CHECK(ctx.redraw_causes()[0].line() == line);
  });
  harness.frame([](Context& ctx) { CHECK(ctx.redraw_causes().empty()); });
}

TEST_CASE("another thread's request wakes the window, a frame's own doesn't") {
  Harness harness;
  std::vector<double> delays;
  harness.ctx().on_redraw_request([&](double delay) { delays.push_back(delay); });
  harness.frame([&](Context& ctx) {
    ctx.request_redraw();
    std::thread([ctx] { ctx.request_redraw_after(2); }).join();
  });
  CHECK(delays == std::vector{2.});
  harness.ctx().request_redraw();
  CHECK(delays.size() == 2);
}

TEST_CASE("an animated truth moves evenly and turns round from where it is") {
  Harness harness;
  bool on = false;
  float value = -1;
  const auto draw = [&](Context& ctx) { value = ctx.animate_bool(Id::of("ring"), on, 0.16); };
  harness.frame(draw);
  CHECK(value == 0);
  on = true;
  harness.advance(10);
  harness.frame(draw);
  CHECK(value == 0);
  harness.advance(0.08 - 1. / 60);
  harness.frame(draw);
  CHECK(value == doctest::Approx(0.5));
  on = false;
  harness.advance(0.04 - 1. / 60);
  harness.frame(draw);
  CHECK(value == doctest::Approx(0.75));
  harness.advance(0.08 - 1. / 60);
  harness.frame(draw);
  CHECK(value == doctest::Approx(0.25));
  harness.advance(1);
  CHECK(harness.frame(draw).redraw_after > NEVER);
  CHECK(value == 0);
}

TEST_CASE("zoom scales the picture from the next frame on") {
  Harness harness({800, 600}, 1.5f);
  CHECK(harness.frame([](Context& ctx) { ctx.set_zoom(2); }).pixels_per_point == 1.5f);
  CHECK(harness.frame([](Context&) {}).pixels_per_point == 3);
}

TEST_CASE("only windows' places are kept between runs, and rubbish is ignored") {
  Context first, second;
  second.load_memory("12 1 2");
  CHECK(second.save_memory().empty());
  second.load_memory("12 10 20 300 400\n13 5 5 1 1\nrubbish");
  first.load_memory(second.save_memory());
  CHECK(first.save_memory() == "12 10 20 300 400\n");
}

TEST_CASE("what lies below an open menu has no tooltip") {
  Harness harness;
  bool has_menu = false;
  const auto draw = [&](Context& ctx) {
    CentralPanel{}.show(ctx, [](Ui& ui) { ui.allocate({100, 30}, Sense::clicks()).tooltip("Threads"); });
    if (!has_menu) return;
    Area{.id = Id::of("menu"), .order = Order::Foreground, .pos = Vec2{200, 200}}.show(ctx, [](Ui& ui) {
      trap_focus(ui.ctx(), ui.layer());
      ui.button("Mute");
    });
  };
  harness.move({20, 20});
  for (const bool opens : {true, false}) {
    has_menu = opens;
    for (int i = 0; i < 3; ++i) harness.frame(draw);
    harness.advance(0.5);
    harness.frame(draw);
    CHECK(harness.painted("Threads") == !opens);
  }
}

TEST_CASE("a tooltip comes after a rest on the widget and stays while the pointer does") {
  Harness harness;
  const auto draw = [](Context& ctx) {
    CentralPanel{}.show(ctx, [](Ui& ui) { ui.allocate({100, 30}, Sense::clicks()).tooltip("Mute"); });
  };
  harness.frame(draw);
  harness.move({20, 20});
  harness.frame(draw);
  harness.frame(draw);
  CHECK_FALSE(harness.painted("Mute"));
  harness.advance(0.5);
  harness.frame(draw);
  CHECK(harness.painted("Mute"));
  harness.move({30, 20});
  harness.frame(draw);
  CHECK(harness.painted("Mute"));
  harness.press();
  harness.frame(draw);
  CHECK_FALSE(harness.painted("Mute"));
  harness.release();
  harness.frame(draw);
  harness.advance(0.5);
  harness.frame(draw);
  CHECK_FALSE(harness.painted("Mute"));

  for (const bool is_shortcut : {false, true}) {
    harness.move({300, 200});
    for (int i = 0; i < 3; ++i) harness.frame(draw);
    harness.move({20, 20});
    harness.frame(draw);
    harness.advance(0.5);
    harness.frame(draw);
    CHECK(harness.painted("Mute"));
    if (is_shortcut)
      harness.key(Key::F, {.ctrl = true});
    else
      harness.type("a");
    harness.frame(draw);
    harness.frame(draw);
    CHECK_FALSE(harness.painted("Mute"));
  }
}

}
