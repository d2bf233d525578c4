#include <doctest/doctest.h>

#include "toolkit/containers.h"
#include "toolkit/testing.h"
#include "toolkit/ui.h"
#include "ui/widgets/layers.h"

TEST_CASE("layers: those of this frame and the last are visible") {
  using namespace toolkit;
  testing::Harness harness;
  const LayerId menu{Order::Foreground, Id::of("menu")}, own{Order::Foreground, Id::of("own")},
      panel{Order::Middle, Id::of("panel")}, window{Order::Foreground, Id::of("window")},
      tip{Order::Tooltip, Id::of("tip")};
  bool menu_open = true;
  const auto draw = [&](Context& ctx) {
    for (const LayerId layer : {menu, own, panel, window, tip})
      if (layer != menu || menu_open)
        Area{.id = layer.id, .order = layer.order, .pos = Vec2{100, 100}}.show(ctx,
                                                                               [](Ui& ui) { ui.allocate({50, 50}); });
  };
  harness.frame(draw);
  menu_open = false;
  harness.frame([&](Context& ctx) {
    draw(ctx);
    CHECK(ui::layers::visible_layers(ctx).size() == 5);
  });
}
