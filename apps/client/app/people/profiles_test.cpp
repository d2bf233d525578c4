#include <doctest/doctest.h>

#include "app/people/profiles.h"
#include "testing/signed_in.h"

TEST_CASE("a profile that the service refuses isn't asked for each time the pointer rests on its name") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  bool is_hovered = false;
  ana.draw_only = [&](toolkit::Context&) {
    if (is_hovered) app::prefetch_profile(ana.app, {404});
  };
  for (int i = 0; i < 6; ++i) {
    is_hovered = i % 2;
    ana.screen.advance(1);
    for (int frame = 0; frame < 4; ++frame) ana.frame();
    ana.screen.advance(1);
    server.settle();
  }
  CHECK(server.seen("/users/404/profile").size() == 1);
}
