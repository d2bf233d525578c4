#include <doctest/doctest.h>

#include "app/account/account_switch.h"
#include "app/account/own_status.h"
#include "app/events/session_events.h"
#include "app/settings/account_document.h"
#include "backend/read_account.h"
#include "discord/model/custom_status.h"
#include "discord/settings_proto/settings.h"
#include "discord/testing/records.h"
#include "local/account_snapshot.h"
#include "testing/convergence/lost_line.h"

namespace {

using namespace std::chrono_literals;
using discord::model::CustomStatus;
namespace settings_proto = discord::settings_proto;

void choose_elsewhere(testing::Server& server, const char* status) {
  const auto written = settings_proto::status_update({}, status, CustomStatus{.text = "At the dentist"});
  server.ask("ana", "PATCH", "/users/@me/settings-proto/1", json::object({{"settings", *written}}));
}

// Ana is invisible, and her client starts without a connection.
struct Hidden : testing::LostLine {
  explicit Hidden(const char* status = "invisible") {
    choose_elsewhere(server, status);
    server.settle();
    const std::string last =
        account_snapshot::trimmed(to_text(discord::testing::ready(server.world, server.person("ana"), "session")));
    server.fault("/gateway", {.status = 502, .times = 3});
    app::reload_account(ana.app);
    app::snapshot_read(ana.app, backend::read_snapshot(last));
    server.settle();
  }
  std::string saved() {
    const auto settings = settings_proto::decode_user_settings_base64(server.person("ana").settings.at(1));
    return settings->status + ", " + (settings->custom_status ? settings->custom_status->text : "none");
  }
};

}

TEST_CASE_FIXTURE(Hidden, "own status: of what is chosen without a line, only that is changed") {
  const char* expected = "";
  SUBCASE("a custom status") {
    app::set_custom_status(ana.app, CustomStatus{.text = "Baking"});
    expected = "invisible, Baking";
  }
  SUBCASE("none any more") {
    app::set_custom_status(ana.app, {});
    expected = "invisible, none";
  }
  SUBCASE("a status") {
    app::set_status(ana.app, "dnd");
    expected = "dnd, At the dentist";
  }
  pass(60s);
  CHECK(saved() == expected);
  CHECK(server.person("ana").presence["status"].text() == std::string(expected).substr(0, saved().find(',')));
}

TEST_CASE_FIXTURE(testing::LostLine,
                  "own status: who has no settings, or gets them late, shows to others all the same") {
  discord::testing::Fault fault{.status = 404, .times = 99};
  SUBCASE("the service has none") {}
  SUBCASE("the first answers are lost") {
    fault = {.status = 503, .times = 3};
  }
  server.person("ana").settings.clear();
  server.fault("/users/@me/settings-proto/1", fault);
  app::reload_account(ana.app);
  pass(10s);
  CHECK(server.person("ana").presence["status"].text() == "online");
}

TEST_CASE("own status: who hides on another device stays hidden, whatever was chosen here before, without a line") {
  enum class Return { SameSession, NewSession, NextRun };
  for (const Return how : {Return::SameSession, Return::NewSession, Return::NextRun}) {
    for (const bool knew_it : {false, true}) {  // true: then they chose to be visible
      INFO(int(how), knew_it);
      testing::MadeClock clock;
      testing::Server server;
      std::optional<testing::SignedIn> ana(std::in_place, server, "ana");
      if (knew_it) choose_elsewhere(server, "invisible");
      server.settle();
      server.weather = [](const auto&) { return discord::testing::Fate::LostRequest; };
      server.fault("/gateway", {.status = 502, .times = 3});
      if (how != Return::SameSession) server.gateway.forget();
      server.gateway.drop({});
      app::set_status(ana->app, "dnd");
      app::set_status(ana->app, "idle");
      server.settle();
      if (how == Return::NextRun) ana.reset();
      if (!knew_it) choose_elsewhere(server, "invisible");
      server.weather = {};
      if (!ana) ana.emplace(server, "ana");
      for (int second = 0; second < 60; ++second) {
        clock.pass(1s);
        server.settle();
      }
      const std::string expected = knew_it ? "idle" : "invisible";
      CHECK(settings_proto::decode_user_settings_base64(server.person("ana").settings.at(1))->status == expected);
      CHECK(server.person("ana").presence["status"].text() == expected);
      CHECK(app::own_status(ana->app) == expected);
    }
  }
}

TEST_CASE("own status: who hides on another device stays hidden, also if this one has started without a line") {
  Hidden scene("online");
  app::set_status(scene.ana.app, "idle");
  choose_elsewhere(scene.server, "invisible");
  scene.server.weather = [](const auto& request) {
    return request.method == "PATCH" ? discord::testing::Fate::LostRequest : discord::testing::Fate::Fine;
  };
  scene.pass(60s);
  CHECK(scene.saved() == "invisible, At the dentist");
  CHECK(scene.server.person("ana").presence["status"].text() == "invisible");
}
