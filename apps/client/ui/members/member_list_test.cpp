#include <doctest/doctest.h>

#include "discord/testing/edits.h"
#include "store/members.h"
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

TEST_CASE("members: the list stands where it was left, also once it had to come anew") {
  testing::Server server;
  const auto let_in = [&](const std::string& name) {
    discord::testing::add_member(server.world, server.guild(discord::testing::KITCHEN),
                                 server.world.add_person(name, name).id);
  };
  for (char c = 'a'; c <= 'z'; ++c) let_in(std::string("guest ") + c);
  testing::SignedIn ana{server, "ana"};
  ana.screen.move(testing::place_of(ana, "guest c").value().center());
  ana.frame();
  ana.screen.wheel({0, -500});
  ana.frame();
  const auto before = testing::place_of(ana, "guest k");
  REQUIRE(before);

  store::keep_member_lists(ana.app.store(), {});
  CHECK_FALSE(testing::place_of(ana, "guest k"));
  let_in("zoe");
  REQUIRE(ana.shows("guest k"));
  CHECK(testing::place_of(ana, "guest k") == before);
}
