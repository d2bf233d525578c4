/*
 * Shows areas on top of one another in a test harness and checks which one a click reaches, how
 * raising and sublayers change the paint order, and what stays known of an area that is no longer
 * shown. A frame shows the listed areas in order, then runs a hook that can rearrange the layers
 * within the same pass. Clicks are judged by a frame drawn after the areas have been placed once.
 */
#include <doctest/doctest.h>

#include "toolkit/containers.h"
#include "toolkit/testing.h"
#include "toolkit/ui.h"

namespace toolkit::testing {

namespace {

// The centre of areas that span (100, 100) to (200, 200), so all of them lie under it.
constexpr Vec2 MIDDLE{150, 150};

struct Floating {
  const char* name;
  Order order = Order::Foreground;
  bool interactable = true;
  bool shown = true;

  LayerId layer() const { return {order, Id::of(name)}; }
};

// Areas of 100 × 100 at the same place.
struct Stack {
  std::vector<Floating> areas;
  std::function<void(Context&)> afterwards = [](Context&) {};
  Harness harness{};
  std::string clicked;

  void frame() {
    harness.frame([&](Context& ctx) {
      for (const Floating& each : areas) {
        if (!each.shown) continue;
        const Area area{
            .id = Id::of(each.name),
            .order = each.order,
            .pos = Vec2{100, 100},
            .interactable = each.interactable,
        };
        area.show(ctx, [&](Ui& ui) {
          ui.painter().rect(Rect::from_size({100, 100}, {100, 100}), {}, {255, 0, 0, 255});
          if (ui.allocate({100, 100}, Sense::clicks()).clicked()) clicked = each.name;
        });
      }
      afterwards(ctx);
    });
  }
  // The pointer is matched with the areas of the last pass, so a first frame has to place them
  // before the click. The name is cleared just before the last frame: an empty result means that
  // no area got this click.
  std::string top() {
    frame();
    harness.move(MIDDLE);
    harness.press();
    harness.release();
    clicked.clear();
    frame();
    return clicked;
  }
};

}

TEST_CASE("the pointer meets the topmost area that lets itself be touched") {
  Stack stack{.areas = {{"menu"}, {"dialog"}, {"panel", Order::Middle}, {"tip", Order::Tooltip, false}}};
  // The tip is painted higher but can't be touched, and the panel's order is lower. Menu and
  // dialog share an order, where the one first shown later lies on top.
  CHECK(stack.top() == "dialog");
  CHECK(stack.harness.ctx().layer_at(MIDDLE) == stack.areas[1].layer());
  CHECK(stack.harness.ctx().layer_at({10, 10})->order == Order::Background);
  // Inside the window the panels' layer is the last resort; outside it there is no layer at all.
  CHECK_FALSE(stack.harness.ctx().layer_at({-10, 10}));

  stack.afterwards = [&](Context& ctx) { ctx.move_to_top(stack.areas[0].layer()); };
  CHECK(stack.top() == "menu");
}

TEST_CASE("an area that opens again lies on top") {
  Stack stack{.areas = {{"menu"}, {"dialog"}}};
  stack.frame();
  // One frame without the menu is enough to make its return count as opening.
  stack.areas[0].shown = false;
  stack.frame();
  stack.areas[0].shown = true;
  CHECK(stack.top() == "menu");
}

TEST_CASE("a sublayer lies directly above its parent, wherever that goes") {
  Stack stack{.areas = {{"dimmed"}, {"toast"}, {"box", Order::Middle}}};
  const LayerId dimmed = stack.areas[0].layer(), toast = stack.areas[1].layer(), box = stack.areas[2].layer();
  stack.afterwards = [&](Context& ctx) { ctx.set_sublayer(dimmed, box); };
  const auto order = [&] {
    auto layers = stack.harness.ctx().layer_order();
    // Other layers, such as that of the panels, would upset the comparison.
    std::erase_if(layers, [&](LayerId id) { return id != dimmed && id != toast && id != box; });
    return layers;
  };
  stack.frame();
  // By its own order the box would come first, below both Foreground areas.
  CHECK(order() == std::vector{dimmed, box, toast});
  stack.afterwards = [&](Context& ctx) {
    ctx.set_sublayer(dimmed, box);
    ctx.move_to_top(dimmed);
  };
  stack.frame();
  CHECK(order() == std::vector{toast, dimmed, box});

  stack.afterwards = [&](Context& ctx) {  // layers that are each other's parents are still painted
    ctx.set_sublayer(dimmed, box);
    ctx.set_sublayer(box, dimmed);
  };
  stack.frame();
  // The loop may cost neither layer its place, nor paint one twice.
  CHECK(order().size() == 3);
}

TEST_CASE("a vanished area keeps its place, its rectangle and a list to paint on") {
  Stack stack{.areas = {{"menu"}, {"dialog"}}};
  const LayerId menu = stack.areas[0].layer();
  Context& ctx = stack.harness.ctx();
  stack.frame();
  CHECK(ctx.area_rect(menu.id) == Rect::from_size({100, 100}, {100, 100}));
  CHECK_FALSE(ctx.area_rect(Id::of("never seen")));

  stack.areas[0].shown = false;
  stack.afterwards = [&](Context& ctx) {
    CHECK_FALSE(ctx.layer_visible(menu, true, false));
    CHECK(ctx.layer_visible(menu, false, true));
    ctx.paint_list(menu).push_back({Rect::everything(), {drawcore::shape::CircleSpec{}}});
  };
  stack.frame();
  CHECK(ctx.area_rect(menu.id));
  // Only the circle: the area wasn't shown, so its red square isn't painted again.
  CHECK(stack.harness.shapes(menu).size() == 1);
}

}
