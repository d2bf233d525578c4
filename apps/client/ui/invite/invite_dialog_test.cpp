#include <doctest/doctest.h>

#include "app/navigation.h"
#include "app/people/invites.h"
#include "store/channels.h"
#include "testing/signed_in.h"

TEST_CASE("an invite is made anew with other limits and sent to a friend who is not in the server") {
  testing::Server server;
  const auto finn_id = server.person("finn").id, ana_id = server.person("ana").id;
  server.ask("ana", "PUT", "/users/@me/relationships/" + to_string(finn_id), json::object({}));
  server.ask("finn", "PUT", "/users/@me/relationships/" + to_string(ana_id), json::object({}));
  testing::SignedIn ana{server, "ana"}, finn{server, "finn"};
  ana.click("Invite People");
  const std::string first = app::offered_invite(ana.app)->link;
  ana.click("Edit invite link.");
  ana.click("No limit");
  ana.click("5 uses");
  ana.click("Generate a New Link");
  CHECK(ana.shows("Your invite link expires in 30 days, and can be used 5 times."));
  const std::string link = app::offered_invite(ana.app)->link;
  CHECK(link != first);

  ana.click("Invite");
  CHECK(ana.shows("Sent"));
  const auto* conversation = store::direct_message_with(finn.app.store(), ana_id);
  REQUIRE(conversation);
  app::open_view(finn.app, {}, conversation->id);
  CHECK(finn.shows(link));
}
