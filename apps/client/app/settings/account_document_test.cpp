#include <doctest/doctest.h>

#include "app/settings/account_document.h"
#include "local/prefs/applied.h"
#include "main/frame_upkeep.h"
#include "media/image_addresses.h"
#include "testing/client.h"
#include "testing/signed_in.h"

TEST_CASE("emoji and stickers move as the account says") {
  testing::Client client;
  for (const bool moves : {false, true}) {
    app::write_setting(client.app, "animate_emoji", moves);
    app::write_setting(client.app, "animate_stickers", moves ? 0 : 2);
    client.screen.frame([&](toolkit::Context& ctx) { client::move_pictures_while_watched(client.app, ctx); });
    CHECK((prefs::applied().chat.animate_stickers == prefs::AnimateStickers::Never) != moves);
    std::string asked;
    media::play_animations([&](std::string_view address) -> std::optional<std::string> {
      asked = address;
      return {};
    });
    media::custom_emoji_url(discord::model::Snowflake{9}, true, 48);
    media::play_animations({});
    CHECK(asked.contains("animated=true") == moves);
  }
}

TEST_CASE("a setting that is changed before the document is there doesn't stand for all of it") {
  testing::Client client;
  app::write_setting(client.app, "render_embeds", false);
  CHECK_FALSE(app::read_bool_setting(client.app, "render_embeds", true));
  CHECK_FALSE(app::load_account_document(client.app));
}

TEST_CASE("settings that couldn't be read when the account came are asked for again by themselves") {
  testing::Server server;
  server.weather = [](const discord::testing::Seen& seen) {
    return seen.path == "/users/@me/settings" ? discord::testing::Fate::Refused : discord::testing::Fate::Fine;
  };
  testing::SignedIn ana{server, "ana"};
  REQUIRE(app::load_account_document(ana.app).error);
  server.weather = {};
  ana.screen.advance(61);
  server.settle();
  CHECK(app::load_account_document(ana.app));
}
