/*
 * Paints moving shapes through the harness and checks when the next pose is due, which primitives
 * are replaced, and when movement gives way to whole frames or stops. Poses are asked for by
 * explicit times, so nothing here waits for a real clock.
 */
#include <doctest/doctest.h>

#include "toolkit/movement.h"
#include "toolkit/testing.h"

using namespace toolkit;

namespace {

constexpr Colour RED{255, 0, 0, 255};
constexpr LayerId LAYER{Order::Middle, Id::of("moving")};

// A square that moves to the right by 100 points a second, between two that don't move.
void draw_squares(Context& ctx, float opacity = 1) {
  Painter painter = ctx.painter(LAYER);
  painter.set_opacity(opacity);
  painter.rect({{0, 0}, {10, 10}}, {}, RED);
  paint_moving(ctx, painter, Pace::Smooth, [](double time) {
    // At time 2 the square covers x from 200 to 210.
    const Rect place = Rect::from_size({float(time) * 100, 20}, {10, 10});
    return Pose{{drawcore::shape::RectangleSpec{.rect = place, .fill = RED}}, 0.25};
  });
  painter.rect({{0, 40}, {10, 50}}, {}, RED);
}

}

TEST_CASE("movement: a shape moves on without a frame, until a pass doesn't paint it") {
  testing::Harness harness;
  Context& ctx = harness.ctx();
  harness.frames(3, [](Context&) {});
  const FrameOutput& frame = harness.frame([](Context& ctx) { draw_squares(ctx); });
  // The pass itself asks for no frame soon: the next pose is announced by next_movement() alone.
  CHECK(frame.redraw_after > 100);
  CHECK(*next_movement(ctx) == doctest::Approx(ctx.input().time + 0.25));

  auto primitives = ctx.tessellate(frame);
  REQUIRE(primitives.size() == 3);
  // Only the middle primitive is replaced; the squares before and after it keep theirs.
  CHECK(move_on(ctx, 2, primitives).replaced == std::vector<uint32_t>{1});
  // The corners are 5 from the centre at 205; one more point allows for what tessellation adds at
  // the edge.
  for (const auto& vertex : std::get<drawcore::Mesh>(primitives[1].primitive).vertices)
    CHECK(std::abs(vertex.pos.x - 205) < 6);
  CHECK(next_movement(ctx) == 2.25);

  harness.frame([](Context&) {});
  CHECK_FALSE(next_movement(ctx));
}

TEST_CASE("movement: a shape shows in its frame, however the one before it is clipped") {
  testing::Harness harness;
  const FrameOutput& frame = harness.frame([](Context& ctx) {
    constexpr Rect FIRST{{0, 0}, {10, 10}}, SECOND{{100, 100}, {110, 110}};
    ctx.painter(LAYER, FIRST).rect(FIRST, {}, RED);
    Painter painter = ctx.painter(LAYER, SECOND);
    paint_moving(ctx, painter, Pace::Smooth,
                 [=](double) { return Pose{{drawcore::shape::RectangleSpec{.rect = SECOND, .fill = RED}}, 1}; });
  });
  // The moving shape is painted last, so its primitive is at the back. The two clips don't meet:
  // measured against the first one, the shape would be cut away and its mesh empty.
  CHECK_FALSE(std::get<drawcore::Mesh>(harness.ctx().tessellate(frame).back().primitive).empty());
}

TEST_CASE("movement: a shape that is faded takes whole frames") {
  testing::Harness harness;
  harness.frames(3, [](Context&) {});
  // The 0.25 seconds of the pose turn into the delay of the next frame, and no movement is
  // recorded.
  CHECK(harness.frame([](Context& ctx) { draw_squares(ctx, 0.5f); }).redraw_after == doctest::Approx(0.25));
  CHECK_FALSE(next_movement(harness.ctx()));
}

TEST_CASE("movement: what waits without an end takes slow steps soon, and nothing moves for nobody") {
  // Stands for no next movement at all, since a real step is never 0 here.
  constexpr double RESTS = 0;
  testing::Harness harness;
  const auto seconds_to_next = [&](Pace pace) {
    harness.frame([pace](Context& ctx) {
      Painter painter = ctx.painter(LAYER);
      paint_moving(ctx, painter, pace, [](double) { return Pose{{drawcore::shape::CircleSpec{.fill = RED}}, 0.25}; });
    });
    const auto next = next_movement(harness.ctx());
    return next ? *next - harness.ctx().input().time : RESTS;
  };
  const auto check = [&](double smooth, double waiting) {
    CHECK(seconds_to_next(Pace::Smooth) == doctest::Approx(smooth));
    CHECK(seconds_to_next(Pace::Waiting) == doctest::Approx(waiting));
  };
  harness.move({5, 5});
  check(0.25, 0.25);
  // More than the 10 seconds of attention after the last input, but far less than the 300 after
  // which the window counts as left alone. Only the waiting shape slows down.
  harness.advance(11);
  check(0.25, WAITING_STEP);
  // Now 311 seconds after the input, both stop; the next move of the pointer wakes them.
  harness.advance(300);
  check(RESTS, RESTS);
  harness.move({6, 6});
  check(0.25, 0.25);
  // Losing the keyboard stops both, however recent the last input is.
  harness.event(event::WindowFocus{false});
  check(RESTS, RESTS);
}
