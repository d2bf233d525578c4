#include <doctest/doctest.h>

#include "testing/clicks.h"
#include "testing/signed_in.h"

TEST_CASE("members: only the row on which the pointer rests asks for its profile") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  REQUIRE(ana.shows("Dan Okafor"));
  const auto hover = [&](std::string_view name, int frames) {
    ana.screen.move(testing::place_of(ana, name).value().center());
    for (int i = 0; i < frames; ++i) ana.frame();
  };
  const auto asked = [&] {
    server.settle();
    return std::ranges::count_if(server.seen("/users/"), [](const auto& one) { return one.path.contains("/profile"); });
  };
  const auto before = asked();
  for (int round = 0; round < 3; ++round)
    for (const char* name : {"Dan Okafor", "Cleo Marsh", "ben"}) hover(name, 5);  // 83 ms each
  ana.screen.move({1, 1});
  CHECK(asked() == before);
  hover("Dan Okafor", 20);
  CHECK(asked() == before + 1);
}
