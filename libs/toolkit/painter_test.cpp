#include <doctest/doctest.h>

#include "drawcore/colour.h"
#include "toolkit/painter.h"
#include "toolkit/testing.h"

namespace toolkit::testing {

namespace {

constexpr LayerId LAYER{Order::Middle, Id::of("canvas")};
constexpr Colour WHITE{255, 255, 255, 255};

using drawcore::shape::CircleSpec;
using drawcore::shape::TextSpec;

// The shapes that `draw` adds to the layer.
std::vector<drawcore::ClipShape> painted(Harness& harness, std::function<void(Painter&)> draw) {
  harness.frame([&](Context& ctx) {
    Painter painter = ctx.painter(LAYER);
    draw(painter);
  });
  return harness.shapes(LAYER);
}

}

TEST_CASE("a reserved place lies behind what was painted since") {
  Harness harness;
  const auto shapes = painted(harness, [](Painter& painter) {
    const size_t background = painter.reserve(), unused = painter.reserve();
    painter.circle({}, 1, WHITE);
    painter.set(background, {CircleSpec{.radius = 50}});
    CHECK(unused == background + 1);
  });
  REQUIRE(shapes.size() == 3);
  CHECK(std::get<CircleSpec>(shapes[0].shape.what).radius == 50);
  CHECK(std::holds_alternative<std::monostate>(shapes[1].shape.what));
}

TEST_CASE("opacity fades every colour but the placeholder, and nothing is painted at zero") {
  Harness harness;
  const auto shapes = painted(harness, [](Painter& painter) {
    painter.multiply_opacity(0.5f);
    painter.circle({}, 1, WHITE, {1, drawcore::PLACEHOLDER_COLOUR});
    painter.add({drawcore::shape::List{{CircleSpec{.fill = WHITE}}}});
    painter.text({}, LEFT_TOP, "dim", {}, WHITE);
    painter.multiply_opacity(0);
    painter.circle({}, 1, WHITE);
  });
  REQUIRE(shapes.size() == 3);
  const auto& circle = std::get<CircleSpec>(shapes[0].shape.what);
  CHECK(circle.fill == Colour{128, 128, 128, 128});
  CHECK(circle.line.colour == drawcore::PLACEHOLDER_COLOUR);
  const auto& list = std::get<drawcore::shape::List>(shapes[1].shape.what);
  CHECK(std::get<CircleSpec>(list[0].what).fill.a == 128);
  CHECK(std::get<TextSpec>(shapes[2].shape.what).opacity == 0.5f);
}

TEST_CASE("text hangs on the corner that is named") {
  Harness harness;
  Rect box, two_lines;
  painted(harness, [&](Painter& painter) {
    box = painter.text({200, 100}, RIGHT_CENTER, "right", {}, WHITE);
    two_lines = painter.text({300, 100}, CENTER_TOP, "CHANGE\nICON", {}, WHITE);
  });
  CHECK(box.max.x == doctest::Approx(200));
  CHECK(box.center().y == doctest::Approx(100));
  CHECK(box.width() > 10);
  CHECK(two_lines.center().x == doctest::Approx(300));

  const auto texts = harness.texts();
  REQUIRE(texts.size() == 2);
  CHECK(texts[0].colour == WHITE);
  CHECK(texts[0].layer == LAYER);
  CHECK(texts[0].rect.min.x == doctest::Approx(box.min.x));
  CHECK(texts[1].rect.center().x == doctest::Approx(300));
}

}
