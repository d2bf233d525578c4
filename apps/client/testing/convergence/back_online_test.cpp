#include <doctest/doctest.h>

#include "app/account/session.h"
#include "testing/convergence/lost_line.h"

namespace {

using namespace std::chrono_literals;

struct Away : testing::LostLine {
  bool is_connected() { return ana.app.state<app::Session>().connection == app::Connection::Connected; }
};

}

TEST_CASE_FIXTURE(Away, "whoever sees the window is soon online again, however long the network was away") {
  constexpr int ATTEMPTS = 12;  // the next one would come a minute later
  const size_t before = server.seen("/gateway").size();
  be_cut_off(ATTEMPTS);
  while (server.seen("/gateway").size() < before + ATTEMPTS) pass(1s);
  REQUIRE_FALSE(is_connected());
  pass(13s);
  CHECK(is_connected());
}
