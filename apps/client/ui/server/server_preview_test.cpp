/*
 * Checks the server's card with a name far too long for it, from the first frame to the button
 * that opens the server.
 */
#include <doctest/doctest.h>

#include "app/navigation.h"
#include "backend/commands/requests.h"
#include "backend/events/requests.h"
#include "demo/data/people.h"
#include "demo/data/profiles.h"
#include "testing/client.h"
#include "ui/server/server_preview.h"

namespace ui::server {

TEST_CASE("a server's card keeps its width under a long name, counts the traits it leaves out, and leads there") {
  using namespace toolkit;
  testing::Client client;
  const auto draw = [&](Context& ctx) { server_preview::draw(client.app, ctx); };
  server_preview::toggle(client.app, demo::CORNER, {100, 200});
  // The first frame sends the request for the profile, whose key the answer below must carry.
  client.screen.frames(1, draw);
  json::Value profile = demo::build_guild_profile(demo::CORNER);  // with five traits
  profile.set("name", std::string(100, 'W'));
  profile.set("tag", "WIDE");
  client.receive(events::RequestDone{client.sent<commands::HttpRequest>().key, std::move(profile)});
  client.screen.frames(3, draw);

  // The card is 300 wide, and the name must not stretch it.
  CHECK(client.screen.ctx().area_rect(Id::of(std::string_view("server_preview")))->width() <= 302);
  CHECK(client.screen.painted("WIDE"));
  // Five traits, of which the card shows three.
  CHECK(client.screen.painted("+ 2 more"));
  client.screen.click("Go to Server", draw);
  CHECK(app::place(client.app).guild == demo::CORNER);
}

}
