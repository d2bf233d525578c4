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

// Ana hides, and her client starts without a line.
struct Hidden : testing::LostLine {
  Hidden() {
    const auto written = settings_proto::status_update({}, "invisible", CustomStatus{.text = "At the dentist"});
    server.ask("ana", "PATCH", "/users/@me/settings-proto/1", json::object({{"settings", *written}}));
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
