#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstdio>
#include <vector>

#include <doctest/doctest.h>

#include "drawcore/colour.h"
#include "glpainter/offscreen.h"
#include "toolkit/containers.h"
#include "toolkit/testing.h"
#include "toolkit/ui.h"
#include "toolkit/widgets.h"

using namespace toolkit;

namespace {

constexpr Vec2 SCREEN{1280, 800};
constexpr const char* WORDS =
    "The quick brown fox jumps over the lazy dog while the engineers look at how long it takes to paint all of this";

// Roughly what a channel shows: two lists at the sides, messages with a picture, a name, lines of text and a card.
struct Chat {
  drawcore::OwnedTexture avatars[8];
  float offset = 4000;
  int typed = 0;

  explicit Chat(Context& ctx) {
    for (int i = 0; i < 8; ++i) {
      drawcore::RgbaImage image{64, 64, std::vector<Colour>(64 * 64, {uint8_t(30 * i), 120, 200, 255})};
      avatars[i] = ctx.make_texture("avatar", std::move(image));
    }
  }

  void draw_side(Ui& ui, int first) const {
    for (int row = 0; row < 24; ++row) {
      const Response r = ui.allocate({ui.available_width(), 30}, Sense::clicks());
      ui.painter().image(avatars[row % 8].key(), Rect::from_size(r.rect.min, {24, 24}), {{0, 0}, {1, 1}},
                         {255, 255, 255, 255}, CornerRadii::same(12));
      ui.painter().text({r.rect.min.x + 32, r.rect.center().y}, LEFT_CENTER,
                        "channel-number-" + std::to_string(first + row), {15}, {180, 180, 190, 255});
    }
  }

  void draw_messages(Ui& ui) {
    ScrollArea{.id = Id::of("messages"), .shrink_y = false, .offset = Vec2{0, offset}}.show(ui, [&](Ui& ui) {
      for (int i = 0; i < 200; ++i) {
        const Response r = ui.allocate({ui.available_width(), i % 5 ? 66.f : 150.f}, Sense::hover());
        if (!ui.is_visible(r.rect)) continue;
        Painter& painter = ui.painter();
        const Vec2 at = r.rect.min;
        painter.image(avatars[i % 8].key(), Rect::from_size(at, {40, 40}), {{0, 0}, {1, 1}}, {255, 255, 255, 255},
                      CornerRadii::same(20));
        painter.text(at + Vec2{56, 0}, LEFT_TOP, "Person " + std::to_string(i % 8), {16}, {230, 120, 90, 255});
        painter.text(at + Vec2{150, 3}, LEFT_TOP, "today at 12:" + std::to_string(10 + i % 50), {12},
                     {130, 130, 140, 255});
        painter.galley(at + Vec2{56, 20}, painter.layout(WORDS + std::to_string(i), {16}, {220, 220, 225, 255}, 600),
                       {});
        if (i % 5) continue;
        painter.rect(Rect::from_size(at + Vec2{56, 66}, {420, 70}), CornerRadii::same(4), {40, 42, 48, 255},
                     {1, {60, 62, 70, 255}});
        painter.text(at + Vec2{70, 80}, LEFT_TOP, "A card with a title, as links have", {16}, {90, 160, 250, 255});
      }
    });
  }

  void operator()(Context& ctx) {
    Panel{.id = Id::of("left"), .size = 240}.show(ctx, [&](Ui& ui) { draw_side(ui, 0); });
    Panel{.side = Panel::Right, .id = Id::of("right"), .size = 240}.show(ctx, [&](Ui& ui) { draw_side(ui, 100); });
    Panel{.side = Panel::Bottom, .id = Id::of("composer"), .size = 60}.show(
        ctx, [&](Ui& ui) { Label{std::string(size_t(typed), 'x')}.show(ui); });
    CentralPanel{}.show(ctx, [&](Ui& ui) { draw_messages(ui); });
  }
};

struct Times {
  std::vector<double> ui, tessellate, paint;

  static double median(std::vector<double> list) {
    std::ranges::sort(list);
    return list[list.size() / 2];
  }
  void report(const char* what) const {
    std::printf("%-44s interface %6.3f  triangles %6.3f  painting %6.3f ms\n", what, median(ui), median(tessellate),
                median(paint));
  }
};

template <class Change> void measure(const char* what, Change change) {
  using Clock = std::chrono::steady_clock;
  const auto since = [](Clock::time_point start) {
    return std::chrono::duration<double, std::milli>(Clock::now() - start).count();
  };
  testing::Harness harness(SCREEN);
  Chat chat(harness.ctx());
  glpainter::Offscreen screen;
  Times times;
  for (int i = 0; i < 120; ++i) {
    change(chat, i);
    auto start = Clock::now();
    const FrameOutput& output = harness.frame([&](Context& ctx) { chat(ctx); });
    const double ui = since(start);
    start = Clock::now();
    const auto items = harness.ctx().tessellate(output);
    const double tessellate = since(start);
    start = Clock::now();
    screen.repaint(items, output.textures, {uint32_t(SCREEN.x), uint32_t(SCREEN.y)}, 1, {20, 20, 24, 255});
    if (i < 20) continue;
    times.ui.push_back(ui);
    times.tessellate.push_back(tessellate);
    times.paint.push_back(since(start));
  }
  times.report(what);
}

}

TEST_CASE("bench: frames of a chat, 1280 x 800") {
  measure("at rest", [](Chat&, int) {});
  measure("typing", [](Chat& chat, int i) { chat.typed = i % 50; });
  measure("scrolling", [](Chat& chat, int i) { chat.offset = 4000 + 23 * float(i); });
  measure("scrolling by half pixels", [](Chat& chat, int i) { chat.offset = 4000 + 23.5f * float(i); });
  measure("another page each time", [](Chat& chat, int i) { chat.offset = float(i % 2) * 5000; });
}
