#include <doctest/doctest.h>

#include "shellglue/server_clock.h"

namespace shellglue {

TEST_CASE("events that come together after a stall keep their distance in time") {
  constexpr uint32_t NEARLY_OVER = 0xFFFFFFFF - 1000;
  struct Event {
    uint32_t stamp;  // after the first one
    double heard_at, made_at;
  };
  constexpr Event EVENTS[] = {
      {0, 10.004, 10.004},  // took 4 ms
      {500, 10.501, 10.501}, {1500, 14, 11.501},
      {2500, 14, 12.501},                                                    // past the end of the server's clock
      {2400, 14, 12.401},    {2'592'002'400, 2'592'012.404, 2'592'012.404},  // a month without the mouse
  };
  ServerClock clock;
  for (const auto& [stamp, heard_at, made_at] : EVENTS)
    CHECK(clock.time_of(NEARLY_OVER + stamp, heard_at) == doctest::Approx(made_at).epsilon(0.0005));
}

}
