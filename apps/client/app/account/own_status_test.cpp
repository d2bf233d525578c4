/*
 * Checks how a status with an end time gives way, both in ana's own client and in what the server
 * shows others. Time is passed by hand, and each test starts from "dnd" with one minute to run.
 */
#include <doctest/doctest.h>

#include "app/account/own_status.h"
#include "discord/settings_proto/settings.h"
#include "testing/convergence/lost_line.h"
#include "testing/service_ahead.h"

namespace {

using namespace std::chrono_literals;

struct OneMinute : testing::LostLine {
  void be_busy() {
    const uint64_t end = discord::http::service_now_ms() + 60'000;
    const auto chosen = discord::settings_proto::status_update({}, "dnd", {}, end);
    // The change goes straight to the server, not through ana's client, which has to learn it from
    // there.
    server.ask("ana", "PATCH", "/users/@me/settings-proto/1", json::object({{"settings", *chosen}}));
    server.settle();
    REQUIRE(app::own_status(ana.app) == "dnd");
  }
  std::string_view seen_by_others() { return server.person("ana").presence["status"].text(); }
};

}

TEST_CASE_FIXTURE(OneMinute, "an invisible user stays hidden when the temporary status before it ends") {
  be_busy();
  SUBCASE("at once") {}
  SUBCASE("while the settings can't be saved") {
    // The limit of 90 seconds outlasts the minute of "dnd", so that status ends while "invisible"
    // is still unsaved.
    server.fault("/users/@me/settings-proto/1",
                 {.kind = discord::testing::Fault::RateLimit, .method = "PATCH", .seconds = 90, .times = 1});
  }
  app::set_status(ana.app, "invisible");
  // 150 seconds cover both the end at 60 and the limit at 90; looking at each second catches even
  // a brief reveal.
  for (int i = 0; i < 150; ++i) {
    pass(1s);
    REQUIRE(seen_by_others() == "invisible");
  }
  CHECK(app::own_status(ana.app) == "invisible");
}

TEST_CASE_FIXTURE(OneMinute, "a temporary status ends by the service's clock, though this computer's runs ahead") {
  const testing::ServiceAhead behind(-1h);
  be_busy();
  pass(50s);
  CHECK(app::own_status(ana.app) == "dnd");
  CHECK(seen_by_others() == "dnd");
  // Now 65 seconds have passed, just over the minute. By this computer's clock, an hour ahead, the
  // end would have come at once.
  pass(15s);
  CHECK(app::own_status(ana.app) == "online");
  CHECK(seen_by_others() == "online");
}
