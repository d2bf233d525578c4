#include <doctest/doctest.h>

#include "app/people/registry.h"
#include "backend/commands/registry.h"
#include "local/prefs/privacy.h"
#include "testing/client.h"

TEST_CASE("the registry hears of the user, and is asked about others, only while the user shares") {
  testing::Client client;
  for (const bool shares : {false, true}) {
    client.app.state<prefs::Privacy>().share_talverno = shares;
    client.screen.frame([&](toolkit::Context& ctx) {
      app::tell_registry(client.app, ctx);
      app::find_client_user(client.app, app::Snowflake{7});
    });
    CHECK(client.has_sent<backend::commands::RegistryAnnounce>() == shares);
    CHECK(client.has_sent<backend::commands::RegistryQuery>() == shares);
  }
}
