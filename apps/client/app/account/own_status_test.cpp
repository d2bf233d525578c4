#include <doctest/doctest.h>

#include "app/account/own_status.h"
#include "discord/settings_proto/settings.h"
#include "testing/convergence/lost_line.h"
#include "text/format/local_time.h"

TEST_CASE_FIXTURE(testing::LostLine, "whoever hides while a temporary status runs stays hidden at its end") {
  using namespace std::chrono_literals;
  const auto chosen = discord::settings_proto::status_update({}, "dnd", {}, uint64_t(format::now_ms() + 60'000));
  server.ask("ana", "PATCH", "/users/@me/settings-proto/1", json::object({{"settings", *chosen}}));
  server.settle();
  REQUIRE(app::own_status(ana.app) == "dnd");
  SUBCASE("at once") {}
  SUBCASE("while the settings can't be saved") {
    server.fault("/users/@me/settings-proto/1",
                 {.kind = discord::testing::Fault::RateLimit, .method = "PATCH", .seconds = 90, .times = 1});
  }
  app::set_status(ana.app, "invisible");
  for (int i = 0; i < 150; ++i) {
    pass(1s);
    REQUIRE(server.person("ana").presence["status"].text() == "invisible");
  }
  CHECK(app::own_status(ana.app) == "invisible");
}
