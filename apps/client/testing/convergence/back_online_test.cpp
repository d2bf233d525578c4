#include <doctest/doctest.h>

#include "app/account/network_returns.h"
#include "app/account/session.h"
#include "testing/made_clock.h"
#include "testing/signed_in.h"

namespace {

using namespace std::chrono_literals;

struct Away {
  testing::MadeClock clock;
  testing::Server server;
  testing::SignedIn ana{server, "ana"};

  void pass(std::chrono::seconds time) {
    for (; time > 0s; time -= 1s) {
      clock.pass(1s);
      server.settle();
    }
  }
  bool is_connected() { return ana.app.state<app::Session>().connection == app::Connection::Connected; }
};

}

TEST_CASE_FIXTURE(Away, "whoever comes back to the window is online at once, however long the network was away") {
  server.fault("/gateway", {.status = 502, .times = 7});
  server.gateway.drop({});
  pass(85s);  // the seventh attempt has failed, and the next one would come a minute later
  REQUIRE_FALSE(is_connected());
  for (const bool is_focused : {false, true}) {
    ana.app.ctx().input().focused = is_focused;
    app::connect_when_network_returns(ana.app, ana.app.ctx());
  }
  pass(5s);
  CHECK(is_connected());
}
