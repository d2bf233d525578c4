/*
 * Plays layers through their opening and closing in a test harness and looks at the first shape
 * painted. Popout draws the layer, makes its request and calls run_frame, as an interface would.
 * The tests step the clock to just before and just after the end of a motion, and check the
 * square's place and opacity there.
 */
#include <doctest/doctest.h>

#include "local/prefs/applied.h"
#include "toolkit/containers.h"
#include "toolkit/testing.h"
#include "toolkit/ui.h"
#include "ui/widgets/motion.h"

namespace {

using namespace toolkit;
using drawcore::shape::RectangleSpec;

constexpr double FRAME = 1. / 60;

// One layer with a white square that can be opened, closed and looked at.
struct Popout {
  LayerId layer{Order::Foreground, Id::of("popout")};
  Vec2 size{100, 100};
  ui::motion::Request request{};
  bool open = true;
  size_t shapes = 1;
  testing::Harness harness{};

  // The clock is advanced by `after` less one FRAME, which is nothing for the default. run_frame
  // is called for a closed popout too, since that is what paints the fading picture.
  const FrameOutput& frame(double after = FRAME) {
    harness.advance(after - FRAME);
    return harness.frame([&](Context& ctx) {
      if (open)
        Area{.id = layer.id, .order = layer.order, .pos = Vec2{}}.show(ctx, [&](Ui& ui) {
          const Rect square = ui.allocate(size).rect;
          for (size_t i = 0; i < shapes; ++i) ui.painter().rect(square, {}, {255, 255, 255, 255});
          ui::motion::request(ctx, layer, request);
        });
      ui::motion::run_frame(ctx);
    });
  }
  // Nothing if the layer painted no shapes, which is how the tests see that it has gone.
  std::optional<RectangleSpec> square() const {
    const auto painted = harness.shapes(layer);
    if (painted.empty()) return {};
    return std::get<RectangleSpec>(painted[0].shape.what);
  }
};

}

TEST_CASE("motion: a layer fades and grows in, and fades out after it has closed") {
  struct Case {
    Order order;
    Vec2 size;
    float first_width;
    double opens, closes;
  };
  const Case cases[] = {
      {Order::Foreground, {100, 100}, 96, 0.14, 0.1},
      {Order::Tooltip, {100, 100}, 96, 0.1, 0.08},
      {Order::Middle, {1216, 760}, 1216, 0.2, 0.15},
      {Order::Middle, {1216, 400}, 1216 * 0.96f, 0.14, 0.1},
  };
  for (const auto& [order, size, first_width, opens, closes] : cases) {
    Popout popout{.layer = {order, Id::of("popout")}, .size = size};
    popout.frame();
    CHECK(popout.square()->rect.width() == doctest::Approx(first_width));
    CHECK(popout.square()->rect.center().x == doctest::Approx(size.x / 2));
    CHECK(popout.square()->fill.a == 0);
    // At 0.13 of 0.14 seconds the first case still moves. The next step brings it to 0.141, where
    // the shapes are left as painted and no redraw is requested.
    popout.frame(opens - 0.01);
    CHECK(popout.square()->fill.a < 255);
    CHECK(popout.frame(0.011).redraw_after > 1);
    CHECK(popout.square()->fill.a == 255);

    popout.open = false;
    popout.frame();
    // The fade starts in the frame that first misses the layer, with progress 0, so the picture is
    // still at full opacity.
    CHECK(popout.square()->fill.a == 255);
    popout.frame(closes - 0.01);
    CHECK(popout.square()->fill.a < 128);
    popout.frame(0.011);
    CHECK_FALSE(popout.square());
  }
}

TEST_CASE("motion: a sliding layer comes from its offset, and again for another key") {
  Popout popout{.request = {ui::motion::Kind::Slide, {0, -10}, 1}};
  popout.frame();
  CHECK(popout.square()->rect.min.y == -10);
  CHECK(popout.square()->fill.a == 255);
  popout.frame(0.1);
  CHECK(popout.square()->rect.min.y > -10);
  // The two steps of 0.1 make up the 0.2 seconds of a slide, after which no offset is applied.
  popout.frame(0.1);
  CHECK(popout.square()->rect.min.y == 0);
  popout.request.restart = 2;
  popout.frame();
  CHECK(popout.square()->rect.min.y == -10);
}

TEST_CASE("motion: a layer stops fading out when the zoom changes, since its letters are gone") {
  Popout popout;
  popout.frame();
  popout.frame(1);
  popout.open = false;
  popout.frame();
  // Proves that the fade was under way. The one FRAME that follows is far shorter than its 0.1
  // seconds, so only the zoom can end it.
  REQUIRE(popout.square());
  popout.harness.ctx().set_zoom(1.1f);
  popout.frame();
  CHECK_FALSE(popout.square());
}

TEST_CASE("motion: without it, or with too many shapes, a layer is gone at once") {
  Popout off{.request = {ui::motion::Kind::Off}}, crowded{.shapes = 3001}, reduced;
  for (Popout* popout : {&off, &crowded, &reduced}) {
    // The preferences are shared by the whole program, so they change only when the last popout
    // has its turn, and are put back at the end.
    if (popout == &reduced) prefs::set_applied({.appearance = {.open_animations = false}});
    popout->frame();
    // Too many shapes only prevent the fade at the close: the crowded layer still fades in, from
    // 0.
    CHECK(popout->square()->fill.a == (popout == &crowded ? 0 : 255));
    popout->frame(1);
    popout->open = false;
    popout->frame();
    CHECK_FALSE(popout->square());
  }
  prefs::set_applied({});
}
