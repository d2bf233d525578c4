#include <doctest/doctest.h>

#include "discord/routes/server_shop.h"
#include "testing/signed_in.h"

using namespace discord::testing;

TEST_CASE("a server's shop shows what is published, and invites who manages an empty one to set it up") {
  testing::Server server;
  server.guild(KITCHEN).record.set("features", json::list({"CREATOR_STORE_PAGE"}));
  testing::SignedIn ana{server, "ana"}, ben{server, "ben"};
  ana.click("Server Shop");
  ben.click("Server Shop");
  CHECK(ana.shows("Set Up on discord.com"));
  CHECK(ana.shows("Your members can't see this page"));
  CHECK(ben.shows("Nothing for sale yet"));
  CHECK_FALSE(ben.shows("Set Up on"));

  server.guild(KITCHEN).collections["products"] = server.guild(WORKSHOP).collections["products"];
  server.fault("/guilds/100/products", {.status = 403});
  ben.click("Server Shop");
  CHECK_FALSE(ben.shows("Nothing for sale yet"));
  ben.click("Try Again");
  for (const char* text : {"Kitchen Table's Shop", "$4.99", "€10.00", "¥500", "ROLE", "DOWNLOAD"})
    CHECK(ben.shows(text));
  CHECK_FALSE(ben.shows("Plans for a wardrobe"));
}
