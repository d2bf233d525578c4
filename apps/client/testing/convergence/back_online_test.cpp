#include <doctest/doctest.h>

#include "app/account/own_status.h"
#include "app/account/session.h"
#include "discord/settings_proto/settings.h"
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

TEST_CASE("a status that was chosen without a line is the first that others see when it is back, and is saved") {
  std::vector<std::string> told;
  testing::MadeClock clock;
  testing::Server server;
  const testing::SignedIn ben(server, "ben");  // who sees ana's status
  std::optional<testing::SignedIn> ana(std::in_place, server, "ana");
  server.weather = [](const auto&) { return discord::testing::Fate::LostRequest; };
  server.fault("/gateway", {.status = 502, .times = 3});
  server.gateway.forget();
  app::set_status(ana->app, "invisible");
  server.settle();
  server.gateway.mutate = [&](const json::Value& data) {
    if (data["user"]["id"] == json::Value(server.person("ana").id)) told.emplace_back(data["status"].text());
    return data;
  };
  server.weather = {};
  SUBCASE("in the same run") {}
  SUBCASE("in the next one") {
    ana.reset();
    ana.emplace(server, "ana");
  }
  for (int second = 0; second < 30; ++second) {
    clock.pass(1s);
    server.settle();
  }
  CHECK(std::ranges::count(told, "online") == 0);
  CHECK(app::own_status(ana->app) == "invisible");
  const auto settings = discord::settings_proto::decode_user_settings_base64(server.person("ana").settings.at(1));
  CHECK(settings->status == "invisible");
}
