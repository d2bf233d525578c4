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
      ScrollArea{.id = Id::of("page"), .shrink_x = false, .shrink_y = false}.show(ui, [&](Ui& ui) {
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

}
