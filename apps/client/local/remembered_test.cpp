/*
 * Tests two things that come back after a restart: the navigation state, as text parsed and
 * written again, and the window's position, fitted to the monitors present. Both work on values in
 * memory, without files or a real screen.
 */
#include <doctest/doctest.h>

#include "local/nav_state.h"
#include "local/window_place.h"

TEST_CASE("the navigation file reads back what was written, and older forms") {
  using discord::model::Snowflake;
  constexpr const char* TEXT =
      R"({"guild":"123","channel":null,"last_channel":[[null,"1000"],["123","2000"]],"collapsed":["3000","18446744073709547615"],"channel_scroll":[["123",120.5],[null,0.0]]})";
  const auto state = nav_state::parse(TEXT);
  REQUIRE(state);
  CHECK(nav_state::to_text(*state) == TEXT);
  // The sign of an entry is in its bits: 18446744073709547615 is the complement of 4000 in 64 bits
  // and means that 4000 is explicitly not collapsed.
  CHECK(state->collapsed == std::map<Snowflake, bool>{{{3000}, true}, {{4000}, false}});
  CHECK(state->channel_scroll[0] == std::pair{std::optional(Snowflake{123}), 120.5f});
  // A bare number is accepted as an id, and unknown keys are skipped.
  CHECK(nav_state::parse(R"({"x":[1],"channel":7})")->channel == Snowflake{7});
  CHECK(nav_state::parse("[]") == nav_state::NavState{});
  // Refused as a whole: empty text, a repeated key, a null scroll position and a pair with one
  // half.
  for (const char* bad :
       {"", R"({"guild":"5","guild":"6"})", R"({"channel_scroll":[["1",null]]})", R"({"last_channel":[["1"]]})"})
    CHECK_FALSE_MESSAGE(nav_state::parse(bad), std::string(bad));
}

TEST_CASE("a window comes back onto a monitor that is there") {
  using window_place::Placement;
  // Position, then size. The window at 1500 with width 1000 covers 420 of the first screen and 580
  // of the second, so it moves to 1920. One that touches no screen is centred on the first: (1920
  // - 1280) / 2 = 320 across and 40 + (1040 - 800) / 2 = 160 down.
  const Placement screens[]{{0, 40, 1920, 1040}, {1920, 0, 2560, 1440}};
  struct {
    Placement saved, shown;
  } cases[]{
      {{100, 90, 1280, 800}, {100, 90, 1280, 800}},         {{100, 50, 3000, 2000}, {0, 40, 1920, 1040}},
      {{1500, 100, 1000, 700}, {1920, 100, 1000, 700}},  // moved wholly onto the second screen
      {{-32000, -32000, 1280, 800}, {320, 160, 1280, 800}}, {{2147483647, 0, 2147483647, 900}, {0, 110, 1920, 900}},
      {{0, 0, 800, 600, true}, {0, 40, 800, 600, true}},
  };
  for (const auto& [saved, shown] : cases) CHECK(window_place::fit(saved, screens) == shown);
  // With no screens known, the saved place is returned unchanged.
  CHECK(window_place::fit(cases[0].saved, {}) == cases[0].saved);
}
