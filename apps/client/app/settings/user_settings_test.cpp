/*
 * Checks how the account's settings reach the app and return to the service. Tests with a bare
 * Client feed it events and look at its state and the commands it sent. Those with a Server sign a
 * person in and also look at the record which the server holds. There, until and settle let the
 * exchange run on before anything is checked.
 */
#include <doctest/doctest.h>

#include "app/account/own_status.h"
#include "app/settings/spoiler_mode.h"
#include "app/settings/user_settings.h"
#include "backend/commands/presence.h"
#include "backend/events/session.h"
#include "discord/settings_proto/settings.h"
#include "local/prefs/appearance.h"
#include "store/names.h"
#include "style/palette.h"
#include "testing/client.h"
#include "testing/signed_in.h"
#include "text/format/local_time.h"
#include "text/i18n.h"

namespace events = backend::events;

TEST_CASE("the account's settings bring its colours and its language") {
  testing::Client client;
  events::UserSettings event;
  event.settings.locale = "de";
  event.settings.theme.colors = {"#ff8800"};
  client.receive(std::move(event));
  CHECK(palette::current().gradient);
  // A channel without data gets the store's word for "Unnamed", which shows that the store was
  // given its words anew in German.
  CHECK(store::channel_display_name(client.app.store(), {}) == "Unbenannt");
  CHECK(client.app.state<prefs::Appearance>().locale == "de");  // for the next start
  i18n::set_language("en-US");
}

TEST_CASE("where the service has no settings, the folders that it has told with the servers stay") {
  testing::Client client;
  const size_t folders = client.app.store()->guild_folders.size();
  REQUIRE(folders > 0);
  // An event with no fields at all must not be applied as a record with an empty folder list.
  client.receive(events::UserSettings{});
  CHECK(client.app.store()->guild_folders.size() == folders);
}

TEST_CASE("a custom status that has run out goes from the account's settings, too") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  // An end of 1 ms after the epoch is long past, so the status has to go at once, both here and in
  // the saved record.
  app::set_custom_status(ana.app, discord::model::CustomStatus{.text = "Lunch", .expires_at_ms = 1});
  CHECK(server.until([&] { return !ana.app.store()->own_custom_status; }));
  const auto saved = discord::settings_proto::decode_user_settings_base64(server.person("ana").settings.at(1));
  CHECK_FALSE(saved->custom_status);
}

TEST_CASE("\"Do Not Disturb\" for some time, set on another device, ends at its time") {
  testing::Server server;
  discord::testing::Person& me = server.person("ana");
  const auto in_settings = [&] { return *discord::settings_proto::decode_user_settings_base64(me.settings.at(1)); };
  // The end is an absolute time in milliseconds, so a negative duration makes a status that has
  // already run out.
  const auto set_elsewhere = [&](std::chrono::milliseconds time) {
    const uint64_t end = uint64_t(format::now_ms() + time.count());
    me.settings[1] = *discord::settings_proto::status_update({}, "dnd", {}, end);
  };
  SUBCASE("while nothing runs here") {
    // The end passed an hour before the sign-in. The app must come up as online, tell others so
    // and also clear the old status from the record.
    set_elsewhere(std::chrono::hours(-1));
    testing::SignedIn ana{server, "ana"};
    CHECK(server.until([&] { return me.presence["status"].text() == "online"; }));
    CHECK(server.until([&] { return in_settings().status.empty(); }));
    CHECK(app::own_status(ana.app) == "online");
  }
  SUBCASE("while one is here") {
    // Two seconds leave time to sign in and still find "dnd" before it ends.
    set_elsewhere(std::chrono::seconds(2));
    testing::SignedIn ana{server, "ana"};
    CHECK(app::own_status(ana.app) == "dnd");
    // Set while "dnd" still runs: when that ends, only the status may go, and this text must
    // remain in the record.
    app::set_custom_status(ana.app, discord::model::CustomStatus{.text = "Cooking"});
    CHECK(server.until([&] { return app::own_status(ana.app) == "online"; }));
    CHECK(me.presence["status"].text() == "online");
    CHECK(in_settings().custom_status->text == "Cooking");
  }
}

TEST_CASE("others get a new status with its emoji") {
  testing::Client client;
  app::set_custom_status(client.app, discord::model::CustomStatus{.emoji_name = "🐙"});
  CHECK(client.sent<backend::commands::UpdatePresence>().presence.emoji["name"].text() == "🐙");
}

TEST_CASE("the account counts as away after the time that its user has chosen") {
  testing::Server server;
  std::optional<uint32_t> told;
  // Notes the time in each UpdatePresence, so `told` ends up with the last one. It has to be read
  // after settle.
  server.takes_command = [&](const backend::EventSender&, const base::Parcel& command) {
    if (command.key() == &base::type_key<backend::commands::UpdatePresence>)
      told = command.look<backend::commands::UpdatePresence>().presence.afk_timeout_s;
    return false;
  };
  testing::SignedIn ana{server, "ana"};
  app::set_afk_timeout(ana.app, 120);
  server.settle();
  CHECK(told == 120);
}

TEST_CASE("a status just chosen isn't replaced by an older one that the gateway tells late") {
  testing::Client client;
  app::set_status(client.app, "dnd");
  // A partial record with nothing but the status "idle", sent as the gateway would send it. It
  // arrives after the pick of "dnd" but counts as older, so neither the own status nor the
  // presence told to others may follow it.
  const json::Value older =
      json::object({{"type", 1}, {"proto", *discord::settings_proto::status_update({}, "idle", {})}});
  client.receive(events::Gateway{discord::gateway::Dispatch{
      "USER_SETTINGS_PROTO_UPDATE", to_text(json::object({{"settings", older}, {"partial", true}}))}});
  CHECK(app::own_status(client.app) == "dnd");
  CHECK(client.sent<backend::commands::UpdatePresence>().presence.status == "dnd");
}

TEST_CASE("settings that the service doesn't show at the moment aren't taken for none") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  app::set_custom_status(ana.app, discord::model::CustomStatus{.text = "Lunch"});
  server.settle();
  // The record can't be read while the new status is being saved. If that were taken for an empty
  // record, writing "idle" would wipe out the custom status "Lunch".
  server.fault("/users/@me/settings-proto/1", {.status = 403, .code = 10008, .method = "GET"});
  app::set_status(ana.app, "idle");
  server.settle();
  const auto saved = discord::settings_proto::decode_user_settings_base64(server.person("ana").settings.at(1));
  CHECK(saved->custom_status);
}

TEST_CASE("after a refusal the settings are read anew, but not again and again while another change is on its way") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  constexpr char RECORD[] = "/users/@me/settings-proto/1";
  // The first change is refused, which starts a reload, while the second one hangs. The reload's
  // answer is then older than the pending change, and asking again each time would never end.
  server.fault(RECORD, {.status = 403, .method = "PATCH"});
  server.fault(RECORD, {.kind = discord::testing::Fault::Stall, .method = "PATCH"});
  app::set_spoiler_mode(ana.app, app::SpoilerMode::Always);
  app::show_favourites(ana.app, true);
  server.settle();  // throws if it never ends
  server.release();
  server.settle();
  // The refused mode was shown at once and has gone again with the record that was read anew.
  CHECK(ana.app.state<app::SpoilerMode>() == app::SpoilerMode::OnClick);
}
