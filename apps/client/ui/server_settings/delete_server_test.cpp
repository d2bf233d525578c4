#include <doctest/doctest.h>

#include "app/wishes/settings.h"
#include "testing/clicks.h"

namespace {

using namespace discord::testing;

struct Deleting {
  Deleting() {
    ana.app.later(app::wishes::OpenServerSettings{WORKSHOP});
    server.settle();
    scroll_and_click(ana, "Delete Server");
  }

  testing::Server server;
  testing::SignedIn ana{server, "ana"};
};

TEST_CASE_FIXTURE(Deleting, "deleting a server: only with its exact name, and then the window closes") {
  ana.type("workshop");
  ana.key(toolkit::Key::Enter);
  testing::click_last(ana, "Delete Server");
  REQUIRE(server.world.guilds.contains(WORKSHOP));

  ana.key(toolkit::Key::A, {.ctrl = true});
  ana.type(" Workshop ");
  ana.key(toolkit::Key::Enter);

  CHECK_FALSE(server.world.guilds.contains(WORKSHOP));
  CHECK(ana.shows("Server deleted."));
  CHECK_FALSE(ana.shows("You are no longer in"));
  CHECK_FALSE(ana.screen.find("Server Profile"));
}

TEST_CASE_FIXTURE(Deleting, "deleting a server: a demand for the two-factor code tells where to go") {
  server.fault("/guilds/200", {.status = 401, .code = 60003, .method = "DELETE"});
  ana.type("Workshop");
  ana.key(toolkit::Key::Enter);

  CHECK(ana.shows("Discord wants your two-factor code"));
  CHECK(ana.shows("ENTER SERVER NAME"));
}

TEST_CASE_FIXTURE(Deleting, "deleting a server: one that knows only the older route is asked by that") {
  int status = 404, code = 0;
  SUBCASE("which doesn't find the other") {}
  SUBCASE("which has a code for that") {
    code = 404;
  }
  SUBCASE("which refuses its method") {
    status = 405;
  }
  server.fault("/guilds/200", {.status = status, .code = code, .method = "DELETE"});
  ana.type("Workshop");
  ana.key(toolkit::Key::Enter);
  CHECK_FALSE(server.world.guilds.contains(WORKSHOP));
  CHECK_FALSE(ana.shows("You are no longer in"));
}

TEST_CASE("deleting a server: offered to its owner alone") {
  testing::Server server;
  testing::SignedIn cleo{server, "cleo"};
  cleo.app.later(app::wishes::OpenServerSettings{KITCHEN});

  REQUIRE(cleo.shows("Bans"));
  CHECK_FALSE(cleo.shows("Delete Server"));
}

}
