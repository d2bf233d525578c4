#include <doctest/doctest.h>

#include "testing/client.h"
#include "ui/context_menu/context_menu.h"

namespace ui::context_menu {

TEST_CASE("a menu closes when what it is about has gone, and one about the open channel with that") {
  testing::Client client;
  bool is_there = true;
  const auto shows_after = [&](app::Lives lives, const std::function<void()>& happens) {
    is_there = true;
    open(
        client.app, {.id = "menu", .at = {100, 100}},
        [&](App&) { return is_there ? MenuItems{{.label = "Knead"}} : MenuItems{}; }, lives);
    const auto frame = [&](Context& ctx) { draw(client.app, ctx); };
    client.screen.frames(2, frame);
    REQUIRE(client.screen.find("Knead"));
    happens();
    client.screen.frames(2, frame);
    CHECK(is_open(client.app, "menu") == !!client.screen.find("Knead"));
    return is_open(client.app, "menu");
  };
  const auto leave_channel = [&] { client.app.end(app::Lives::Channel); };
  CHECK_FALSE(shows_after(app::Lives::Account, [&] { is_there = false; }));
  CHECK_FALSE(shows_after(app::Lives::Channel, leave_channel));
  CHECK(shows_after(app::Lives::Account, leave_channel));
}

}
