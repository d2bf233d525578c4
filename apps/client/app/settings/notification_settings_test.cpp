#include <doctest/doctest.h>

#include "app/settings/notification_settings.h"
#include "base/json/reader.h"
#include "store/notification_settings.h"
#include "testing/signed_in.h"

namespace {

using namespace discord::testing;

TEST_CASE("server settings: a refusal takes the change back, and collapsed categories go along") {
  constexpr const char* PATH = "/users/@me/guilds/settings";
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  app::set_collapsed(ana.app, TEXT_CHANNELS, true);
  json::Reader update(std::string_view(R"({"guild_id": "100", "message_notifications": 1})"));
  store::apply_guild_settings_update(ana.app.store(), update, store::AsOf::now());
  CHECK(app::is_collapsed(ana.app, TEXT_CHANNELS));

  server.fault(PATH, {.status = 403});
  app::change_server_notifications(ana.app, KITCHEN,
                                   {.level = 2, .channels = {{GENERAL, {.mute = {{.muted = true}}}}}});
  CHECK(store::channel_muted(ana.app.store(), GENERAL));
  server.settle();

  CHECK_FALSE(store::channel_muted(ana.app.store(), GENERAL));
  CHECK(store::guild_notifications(ana.app.store(), KITCHEN).level == 1);
  REQUIRE(server.seen(PATH).size() == 1);
  CHECK(server.seen(PATH)[0].body.contains(R"("110":{"collapsed":true})"));
}

}
