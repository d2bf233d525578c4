#include <cmath>
#include <random>

#include <doctest/doctest.h>

#include "base/log.h"
#include "toolkit/containers.h"
#include "toolkit/testing.h"
#include "toolkit/widgets.h"

using namespace std::string_view_literals;

namespace toolkit::testing {

namespace {

constexpr int FRAMES = 400;
constexpr int MOST_EVENTS = 12;  // of one frame

// Draws everything at once, and differently in every frame.
struct Chaos {
  std::mt19937 random{7};
  bool ticked = false, window_open = true;
  float volume = 50;
  std::string text = "First line\nand a second one, שלום";

  int any(int below) { return int(random() % unsigned(below)); }
  float length(float most) {
    constexpr float ODD[] = {0, -5, 1e-30f, 1e9f};
    return any(10) == 0 ? ODD[any(4)] : std::uniform_real_distribution(0.f, most)(random);
  }
  Vec2 point(Vec2 size) { return {length(size.x * 1.2f) - size.x * 0.1f, length(size.y * 1.2f) - size.y * 0.1f}; }
  PointerButton button() { return PointerButton(any(5)); }

  Event event(Vec2 size) {
    switch (any(12)) {
    case 0:
      return event::PointerPress{point(size), button(), true, {}};
    case 1:
      return event::PointerPress{point(size), button(), false, {}};
    case 2:
      return event::PointerGone{};
    case 3:
      return event::Wheel{any(2) == 0, point(size) - size / 2, {.shift = any(3) == 0}};
    case 4:
      return event::KeyPress{Key(any(int(Key::F35) + 1)), {}, any(2) == 0, false, {.shift = any(2) == 0}};
    case 5:
      return event::KeyPress{any(2) ? Key::Tab : Key::Space, {}, true, false, {}};
    case 6:
      return event::Text{any(2) ? "é" : "long text 漢字"};
    case 7:
      return event::Touch{1, uint64_t(any(3)), event::Touch::Phase(any(4)), point(size), {}};
    case 8:
      return event::WindowFocus{any(2) == 0};
    case 9:
      return event::PointerPress{{NAN, INFINITY}, button(), true, {}};
    default:
      return event::PointerMoved{point(size)};
    }
  }

  void draw(Context& ctx) {
    if (any(5) == 0) ctx.request_discard("for the sake of it");
    if (any(50) == 0) ctx.set_zoom(length(6));
    for (int side = 0; side < 4; ++side)
      if (any(8)) {
        Panel panel{
            .side = Panel::Side(side), .id = Id::of("side", side), .size = length(300), .resizable = any(2) == 0};
        panel.show(ctx, [&](Ui& ui) { widgets(ui, 2); });
      }
    CentralPanel{}.show(ctx, [&](Ui& ui) { widgets(ui, 4); });
    for (int i = any(4); i > 0; --i) {
      const Area area{
          .id = Id::of("area", i), .order = Order(any(6)), .pos = point({800, 600}), .constrain = any(2) == 0};
      const Response response = area.show(ctx, [&](Ui& ui) { widgets(ui, 2); });
      if (any(3) == 0) ctx.set_sublayer({Order(any(6)), Id::of("area", any(4))}, response.layer);
      if (any(3) == 0) ctx.move_to_top(response.layer);
    }
    Window{.id = Id::of("log"), .title = "Log", .open = window_open}.show(ctx, [&](Ui& ui) { widgets(ui, 1); });
    window_open |= any(10) == 0;
  }

  void widgets(Ui& ui, int depth) {
    for (int i = any(6); i > 0; --i) widget(ui, depth);
  }

  void widget(Ui& ui, int depth) {
    const auto inside = [&](Ui& ui) { widgets(ui, depth - 1); };
    switch (any(depth > 0 ? 21 : 12)) {
    case 0:
      ui.label("a longer label that may have to wrap, 漢字 и 😀");
      break;
    case 1:
      ui.button("Button").tooltip("tip");
      break;
    case 2:
      if (ui.button("Tick").clicked()) ticked = !ticked;
      break;
    case 3:
      ui.allocate(point({300, 100}), Sense::click_and_drag()).hand();
      break;
    case 4:
      ui.space(length(40));
      break;
    case 5:
      ui.interact(Rect::from_size(ui.cursor(), point({50, 50})), Id::of(any(5)), Sense::drags());
      break;
    case 6:
      ui.allocate({ui.available_width(), 6});
      break;
    case 7:
      ui.spinner(length(40));
      break;
    case 8:
      Slider{volume}.show(ui);
      break;
    case 9:
      ui.allocate({20, 20}).scroll_to_me(any(2) ? std::optional(Align(any(3))) : std::nullopt);
      break;
    case 10:
      ui.spacing() = point({20, 20});
      break;
    case 11:
      TextEdit{.text = text,
               .name = "Text"sv,
               .id = Id::of("field", any(4)),
               .multiline = any(2) == 0,
               .width = length(300),
               .password = any(5) == 0}
          .show(ui);
      if (text.size() > 2000) text.clear();
      break;
    case 12:
      ui.row(inside);
      break;
    case 13:
      ui.wrapping_row(inside);
      break;
    case 14:
      ui.with_layout(Layout::row_from_right(), inside);
      break;
    case 15:
      ui.centered_column(inside);
      break;
    case 16:
      ui.enabled_if(any(2) == 0, inside);
      break;
    case 17:
      Frame{.inner = Margin::same(length(20)), .fill = {9, 9, 9, 9}, .shadow = {{}, 9, 9, {0, 0, 0, 90}}}.show(ui,
                                                                                                               inside);
      break;
    case 18:
      ui.child({.rect = Rect::from_size(point({500, 500}), point({300, 300})), .opacity = length(1)}, inside);
      break;
    case 19:
      ui.set_max_width(length(500));
      break;
    case 20:
      ScrollArea{.id = ui.id().with("scroll"),
                 .horizontal = any(2) == 0,
                 .max_size = point({400, 400}),
                 .stick_to_end = any(2) == 0}
          .show(ui, inside);
      break;
    }
  }
};

}

TEST_CASE("no input and no size of the window upsets a screen full of widgets") {
  log::set_max_level(log::Level::Error);  // ids are used twice here all the time, which is logged
  for (const Vec2 size : {Vec2{1, 1}, Vec2{1280, 800}, Vec2{16000, 16000}}) {
    Harness harness(size);
    Chaos chaos;
    for (int i = 0; i < FRAMES; ++i) {
      for (int n = chaos.any(MOST_EVENTS); n > 0; --n) harness.event(chaos.event(size));
      if (chaos.any(20) == 0) harness.advance(chaos.length(5));
      const FrameOutput& frame = harness.frame([&](Context& ctx) { chaos.draw(ctx); });
      CHECK(frame.redraw_after >= 0);
      harness.ctx().tessellate(frame);
    }
  }
  log::set_max_level(log::Level::Trace);
}

}
