#include <doctest/doctest.h>

#include "toolkit/containers.h"
#include "toolkit/testing.h"
#include "toolkit/widgets.h"

namespace toolkit::testing {

TEST_CASE("a date is picked from the calendar, over the turn of the year") {
  using namespace std::chrono;
  Harness harness;
  year_month_day date = 2026y / December / 26;
  int changes = 0;
  const auto draw = [&](Context& ctx) {
    CentralPanel{}.show(ctx,
                        [&](Ui& ui) { changes += DateButton{.date = date, .id = Id::of("start")}.show(ui).changed(); });
  };
  harness.click("26 Dec 2026", draw);
  harness.click("Next month", draw);
  harness.frame(draw);
  CHECK(harness.painted("January 2027"));
  harness.click("31 January 2027", draw);
  CHECK(date == 2027y / January / 31);
  CHECK(changes == 1);
  harness.frame(draw);
  CHECK_FALSE(harness.find("Next month"));
}

TEST_CASE("a colour is picked by hue, saturation and brightness") {
  Harness harness;
  Colour colour{128, 128, 128, 255};
  const auto draw = [&](Context& ctx) {
    CentralPanel{}.show(ctx, [&](Ui& ui) { ColourButton{.colour = colour, .id = Id::of("role")}.show(ui); });
  };
  harness.click("Colour", draw);
  harness.frames(2, draw);
  CHECK(harness.ctx().any_popup_open());
  CHECK(colour == Colour{128, 128, 128, 255});
  const auto press = [&](std::string_view label, Vec2 share) {
    const Rect rect = harness.find(label)->rect;
    harness.move(rect.min + rect.size() * share);
    harness.press();
    harness.frame(draw);
    harness.release();
    harness.frame(draw);
  };
  press("Saturation and brightness", {1, 0});
  CHECK(colour == Colour{255, 0, 0, 255});
  press("Hue", {1 / 3.f, 0.5f});
  CHECK(colour == Colour{0, 255, 0, 255});
  press("Saturation and brightness", {0, 1});
  press("Saturation and brightness", {1, 0});
  CHECK(colour == Colour{0, 255, 0, 255});
}

}
