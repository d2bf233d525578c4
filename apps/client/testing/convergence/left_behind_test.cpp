#include <doctest/doctest.h>
#include <fmt/format.h>

#include "app/account/account_switch.h"
#include "app/account/own_status.h"
#include "app/desktop/leaving.h"
#include "app/messages/drafts.h"
#include "app/messages/outbox.h"
#include "app/navigation.h"
#include "app/settings/notification_settings.h"
#include "app/settings/spoiler_mode.h"
#include "app/settings/user_settings.h"
#include "backend/commands/session.h"
#include "backend/link.h"
#include "discord/settings_proto/settings.h"
#include "store/messages.h"
#include "store/notification_settings.h"
#include "testing/convergence/lost_line.h"

// Requests that were begun go on after a reload or a change of account, in their order. If they are refused, the user
// is told.
namespace {

using namespace std::chrono_literals;
using discord::testing::Fate, discord::testing::GENERAL, discord::testing::KITCHEN, discord::testing::Seen;

struct LeftBehind : testing::LostLine {
  void mute_kitchen() {
    app::change_server_notifications(ana.app, KITCHEN, {.mute = discord::routes::Mute{.muted = true, .seconds = -1}});
    server.settle();
  }
};

constexpr const char* NOTIFICATIONS = "/users/@me/guilds/settings";

}

TEST_CASE_FIXTURE(LeftBehind,
                  "of two corrections without a line the later one stands, though the account was reloaded between") {
  for (int round = 0; round < 12; ++round) {
    INFO(round);
    const app::Snowflake id = discord::testing::id_of(server.channel(GENERAL).messages.front()["id"]);
    const auto correct = [&](const std::string& text) {
      app::draft(ana.app, GENERAL).edits[id].text = text;
      app::post_edit(ana.app, GENERAL, id);
      server.settle();
    };
    server.weather = [](const Seen&) { return Fate::LostRequest; };
    be_cut_off(4 + round % 4);
    server.settle();
    correct(fmt::format("older {}", round));
    pass(3s);
    app::reload_account(ana.app);
    pass(std::chrono::milliseconds(2000 + 370 * round), 10ms);
    correct(fmt::format("newer {}", round));
    pass(std::chrono::milliseconds(3000 + 290 * round), 10ms);
    server.weather = {};
    pass(60s, 100ms);
    CHECK(server.channel(GENERAL).messages.front()["content"].text() == fmt::format("newer {}", round));
  }
}

TEST_CASE_FIXTURE(LeftBehind,
                  "a change that is refused once another account is on is told, and changes nothing there") {
  server.weather = [](const Seen& one) { return one.path == NOTIFICATIONS ? Fate::LateRequest : Fate::Fine; };
  mute_kitchen();
  switch_to("ben");
  server.weather = {};
  server.fault(NOTIFICATIONS, {.status = 403});
  server.release();
  pass(3s);
  CHECK(errors() == 1);
  CHECK_FALSE(store::guild_notifications(ana.app.store(), KITCHEN).muted);
}

TEST_CASE_FIXTURE(LeftBehind, "a rate limit is known after a reload, too") {
  server.fault(NOTIFICATIONS, {.kind = discord::testing::Fault::RateLimit, .seconds = 60});
  mute_kitchen();
  app::reload_account(ana.app);
  mute_kitchen();
  pass(50s);
  CHECK(server.seen(NOTIFICATIONS).size() == 1);
  pass(30s);
  CHECK(server.seen(NOTIFICATIONS).size() >= 2);
}

TEST_CASE_FIXTURE(LeftBehind, "a status that was saved after a change of account doesn't come back later") {
  server.weather = [](const Seen& one) { return one.method == "PATCH" ? Fate::LateRequest : Fate::Fine; };
  app::set_status(ana.app, "dnd");
  server.settle();
  switch_to("ben");
  server.weather = {};
  server.release();
  pass(10s);
  const auto status = discord::settings_proto::status_update({}, "idle", {});
  server.ask("ana", "PATCH", "/users/@me/settings-proto/1", json::object({{"settings", *status}}));
  switch_to("ana");
  CHECK(app::own_status(ana.app) == "idle");
}

TEST_CASE_FIXTURE(LeftBehind, "what was begun ends with a log-out") {
  server.weather = [](const Seen&) { return Fate::LostRequest; };
  be_cut_off(100);
  mute_kitchen();
  SUBCASE("of the account in use") {
    app::log_out(ana.app);
    pass(20s);
    app::answer_leaving(ana.app, true);
  }
  SUBCASE("of another one") {
    switch_to("ben");
    const discord::testing::Person& me = server.person("ana");
    send_command(ana.app.link(), backend::commands::LogOutSavedAccount{server.world.address, me.token, {}});
  }
  pass(20s);
  server.weather = {};
  pass(60s);
  CHECK_FALSE(server.person("ana").documents.contains("notifications " + to_string(KITCHEN)));
}

TEST_CASE_FIXTURE(LeftBehind, "signing in once more to the account in use ends nothing that waits for an answer") {
  server.weather = [](const Seen& one) { return one.path == "/gateway" ? Fate::Fine : Fate::LateRequest; };
  app::open_channel(ana.app, discord::testing::RECIPES);
  app::set_spoiler_mode(ana.app, app::SpoilerMode::Always);
  server.settle();
  app::login_with_token(ana.app, server.person("ana").token, server.world.address);
  server.settle();
  app::set_spoiler_mode(ana.app, app::SpoilerMode::IfModerator);
  server.weather = {};
  server.release();
  pass(10s);
  CHECK_FALSE(store::history(ana.app.store(), discord::testing::RECIPES)->messages.empty());
  CHECK(ana.app.state<app::SpoilerMode>() == app::SpoilerMode::IfModerator);
  const auto saved = discord::settings_proto::decode_user_settings_base64(server.person("ana").settings.at(1));
  CHECK(discord::settings_proto::spoiler_mode(saved->fields) == "IF_MODERATOR");
}
