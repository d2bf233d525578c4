/*
 * Checks that clients signed in to one local server see each other's changes, and how a client
 * copes with refused and stalled requests. Each case builds its own server and then its clients;
 * shows settles all clients before it looks, so no case has to wait by itself. Results are read
 * from the screen, the client's store or the server's data.
 */
#include <doctest/doctest.h>

#include "app/requests.h"
#include "backend/commands/servers.h"
#include "backend/link.h"
#include "discord/routes/guilds.h"
#include "store/guilds.h"
#include "store/members.h"
#include "testing/signed_in.h"

namespace {

using namespace discord::testing;
using toolkit::Key;

TEST_CASE("signed in: what one client writes, the other sees") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"}, ben{server, "ben"};
  CHECK(ben.shows("Is there any left?"));

  ana.type("Only crumbs.");
  ana.key(Key::Enter);

  CHECK(ben.shows("Only crumbs."));
  CHECK(server.channel(GENERAL).messages.back()["content"].text() == "Only crumbs.");
}

TEST_CASE("signed in: a locked channel shows, with its own member list, once one has the role") {
  testing::Server server;
  testing::SignedIn ben{server, "ben"};
  CHECK_FALSE(ben.shows("pantry"));

  // The role is given without any client's interface; the click below settles first, so ben has
  // the channel by the time it is looked for.
  server.ask("ana", "PUT", "/guilds/100/members/" + to_string(server.person("ben").id) + "/roles/101");
  ben.click("pantry");

  CHECK(ben.shows("The spare key is behind the rice."));
  CHECK(store::member_list(ben.app.store(), PANTRY));
}

TEST_CASE("signed in: a refusal is told, and an invite brings the server") {
  testing::Server server;
  testing::SignedIn finn{server, "finn"};
  const auto send = [&](auto command) {
    send_command(finn.app.link(), std::move(command));
    server.settle();
  };
  send(backend::commands::AddServer{backend::commands::JoinServer{.code = "kitchen"}, {}});
  CHECK(store::guild(finn.app.store(), KITCHEN));

  const auto leave = [&] {
    app::request(finn.app, discord::routes::leave_guild(KITCHEN), "Couldn't leave the server: {e}");
    server.settle();
  };
  // Holds for one request only: the first leave is refused, and the second goes through.
  server.fault("/users/@me/guilds", {.status = 403, .code = 50013, .message = "Not before the dishes"});
  leave();
  CHECK(std::ranges::any_of(finn.screen.texts(), [](auto& one) { return one.text.contains("Not before the dishes"); }));

  leave();
  CHECK_FALSE(store::guild(finn.app.store(), KITCHEN));
}

TEST_CASE("signed in: a stalled answer comes when it is released") {
  testing::Server server;
  // Must be set before ben exists, since signing in already loads the messages of the channel.
  server.fault("/channels/111/messages", {.kind = Fault::Stall});
  testing::SignedIn ben{server, "ben"};
  CHECK_FALSE(ben.shows("Is there any left?"));
  server.release();
  CHECK(ben.shows("Is there any left?"));
}

}
