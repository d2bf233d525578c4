#include <doctest/doctest.h>

#include "toolkit/containers.h"
#include "toolkit/still_view.h"
#include "toolkit/testing.h"
#include "toolkit/widgets.h"

namespace toolkit::testing {

TEST_CASE("what is in use stays where it is while things come and go above it") {
  constexpr Id SAVE = Id::of("save");
  Harness harness{{200, 200}};
  float above = 300;
  const auto draw = [&](Context& ctx) {
    CentralPanel{.frame = Frame{}}.show(ctx, [&](Ui& ui) {
      ui.spacing().y = 0;
      ScrollArea{.id = Id::of("page"), .shrink_y = false}.show(ui, [&](Ui& ui) {
        ui.allocate({100, above});
        ui.interact(ui.allocate({100, 40}).rect, SAVE, Sense::clicks());
        ui.allocate({100, 300});
        keep_view_still(ui);
      });
    });
  };
  const auto save_top = [&] { return harness.ctx().last_response(SAVE)->rect.min.y; };
  harness.move({50, 100});
  harness.frames(2, draw);
  harness.wheel({0, -220});
  harness.frames(30, draw);
  const float seen = save_top();
  REQUIRE(seen == 80);

  for (const float now : {330.f, 280.f}) {
    above = now;
    harness.frames(2, draw);
    CHECK(save_top() == seen);
  }
  harness.wheel({0, -20});
  harness.frames(30, draw);
  CHECK(save_top() == seen - 20);
}

TEST_CASE("a choice that shows more below it stays where it is, though the pointer is further down") {
  constexpr Id CHOICE = Id::of("choice"), SAVE = Id::of("save"), LIST = Id::of("list");
  Harness harness{{200, 200}};
  float between = 20;
  bool is_open = false;
  const auto draw = [&](Context& ctx) {
    CentralPanel{.frame = Frame{}}.show(ctx, [&](Ui& ui) {
      ui.spacing().y = 0;
      ScrollArea{.id = Id::of("page"), .shrink_y = false}.show(ui, [&](Ui& ui) {
        ui.allocate({100, 100});
        ui.interact(ui.allocate({100, 40}).rect, CHOICE, Sense::clicks());
        ui.allocate({100, between});
        ui.interact(ui.allocate({100, 40}).rect, SAVE, Sense::clicks());
        ui.allocate({100, 300});
        keep_view_still(ui);
      });
    });
    if (is_open)
      Area{.id = LIST, .order = Order::Foreground, .pos = Vec2{0, 80}}.show(
          ctx, [](Ui& ui) { ui.allocate({100, 80}, Sense::clicks()); });
  };
  const auto choice_top = [&] { return harness.ctx().last_response(CHOICE)->rect.min.y; };
  harness.move({50, 50});
  harness.frames(2, draw);
  harness.wheel({0, -60});
  harness.frames(30, draw);
  REQUIRE(choice_top() == 40);

  SUBCASE("on a list that lies over the page") {
    is_open = true;
    harness.frames(2, draw);
    harness.move({50, 120});
    harness.frames(2, draw);
    is_open = false;
  }
  SUBCASE("at rest while the keyboard is used") {
    harness.ctx().request_focus(CHOICE);
    harness.move({50, 120});
    harness.frames(2, draw);
  }
  between = 60;
  harness.frames(2, draw);
  CHECK(choice_top() == 40);
}

}
