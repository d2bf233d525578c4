#include <doctest/doctest.h>

#include "app/account/network_returns.h"
#include "app/account/session.h"
#include "testing/convergence/lost_line.h"

namespace {

using namespace std::chrono_literals;

struct Away : testing::LostLine {
  bool is_connected() { return ana.app.state<app::Session>().connection == app::Connection::Connected; }
};

}

TEST_CASE_FIXTURE(Away, "whoever comes back to the window is online at once, however long the network was away") {
  be_cut_off(7);
  pass(85s);  // the seventh attempt has failed, and the next one would come a minute later
  REQUIRE_FALSE(is_connected());
  for (const bool is_focused : {false, true}) {
    ana.app.ctx().input().focused = is_focused;
    app::connect_when_network_returns(ana.app, ana.app.ctx());
  }
  pass(5s);
  CHECK(is_connected());
}
