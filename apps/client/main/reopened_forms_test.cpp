#include <doctest/doctest.h>

#include "app/account/account_switch.h"
#include "discord/routes/channels.h"
#include "discord/routes/members.h"
#include "discord/routes/relationships.h"
#include "store/users.h"
#include "testing/signed_in.h"
#include "ui/channel_settings/quick_dialog.h"
#include "ui/friends/nickname_dialog.h"
#include "ui/moderation/dialogs.h"
#include "ui/server/server_dialogs.h"

using namespace discord::testing;
using app::App, discord::model::Snowflake, toolkit::Key;
namespace routes = discord::routes;

TEST_CASE("a dialog that a reload or another account closes has its words when its user opens it again") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  const auto open = [&] {
    ui::server::open_create_channel(ana.app, KITCHEN, discord::model::ChannelType::Text);
    server.settle();
  };
  open();
  ana.type("sourdough");
  SUBCASE("reload") {
    app::reload_account(ana.app);
  }
  SUBCASE("another account") {
    for (const char* name : {"ben", "ana"}) {
      app::login_with_token(ana.app, server.person(name).token, server.world.address);
      server.settle();
    }
  }
  CHECK_FALSE(ana.shows("sourdough"));
  open();
  CHECK(ana.shows("sourdough"));
}

// Enter sends each of these forms.
TEST_CASE("the answer to a form that was closed leaves the one alone that is open by then") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  const Snowflake ben = server.person("ben").id;
  const struct {
    const char* name;
    std::function<void(App&)> open;
    std::string path;
  } forms[] = {{"create channel",
                [](App& app) { ui::server::open_create_channel(app, KITCHEN, discord::model::ChannelType::Text); },
                routes::create_channel(KITCHEN, {}).path},
               {"server profile", [](App& app) { ui::server::open_server_profile(app, KITCHEN); },
                routes::change_server_profile(KITCHEN, {}).path},
               {"friend's nickname", [=](App& app) { ui::friends::edit_nickname(app, ben); },
                routes::set_friend_nickname(ben, "").path},
               {"channel settings", [](App& app) { ui::channel_settings::open_quick_dialog(app, GENERAL); },
                routes::channel(GENERAL).path},
               {"member's nickname",
                [=](App& app) { ui::moderation::ask_for_nickname(app, {KITCHEN, *store::user(app.store(), ben)}); },
                routes::set_nickname(KITCHEN, ben, "").path}};

  for (const auto& form : forms) {
    INFO(std::string(form.name));
    const auto write = [&](const char* text) {
      form.open(ana.app);
      server.settle();
      ana.key(Key::A, {.ctrl = true, .command = true});
      ana.type(text);
      REQUIRE(ana.shows(text));
    };
    write("first");
    server.fault(form.path, {.kind = Fault::Stall});
    ana.key(Key::Enter);
    ana.key(Key::Escape);
    write("second");
    server.release();
    CHECK(ana.shows("second"));
    ana.key(Key::Escape);
  }
}
