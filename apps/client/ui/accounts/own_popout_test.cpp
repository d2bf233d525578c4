#include <doctest/doctest.h>

#include "app/account/own_status.h"
#include "app/account/session.h"
#include "testing/signed_in.h"
#include "ui/accounts/own_popout.h"

namespace {

TEST_CASE("own popout: while the gateway has never answered, it tells why and logs out") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  ana.app.store() = store::Store();
  auto& session = ana.app.state<app::Session>();
  session.connection = app::Connection::Disconnected;
  session.trouble = "the line is dead";
  server.settle();

  ana.click("Account");
  CHECK(ana.shows("the line is dead"));
  ana.click("Log Out");
  CHECK_FALSE(session.wanted);
}

TEST_CASE("own status: one that the line lost is saved all the same") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"}, other{server, "ana"};
  server.fault("/users/@me/settings-proto/1", {.status = 502, .method = "PATCH"});
  ana.app.later([](app::App& app) { app::set_status(app, "dnd"); });
  CHECK(server.until([&] { return app::own_status(other.app) == "dnd"; }));
}

TEST_CASE("own status: nobody is shown as online to themselves without a connection") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  const app::Snowflake me = ana.app.store()->me->id, dan = server.person("dan").id;
  const std::string of_dan(app::shown_status(ana.app, dan));
  CHECK(app::shown_status(ana.app, me) == "online");
  ana.app.state<app::Session>().connection = app::Connection::Disconnected;
  CHECK(app::shown_status(ana.app, me) == "offline");
  CHECK(app::shown_status(ana.app, dan) == of_dan);
}

TEST_CASE("own popout: it closes when the full profile is opened from it") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  ui::accounts::own_popout::toggle(ana.app, {{8, 700}, {300, 750}});
  CHECK(ana.shows("Switch Accounts"));
  ana.click("View Full Profile");
  CHECK(ana.shows("Member Since"));
  CHECK_FALSE(ana.shows("Switch Accounts"));
}

TEST_CASE("own popout: the arrows walk its rows and lead into their menus and back") {
  using toolkit::Key;
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  const auto has_focus = [&](const char* name) { return ana.screen.ctx().has_focus(ana.screen.find(name)->id); };
  ui::accounts::own_popout::toggle(ana.app, {{8, 700}, {300, 750}});
  server.settle();
  ana.key(Key::ArrowDown);
  CHECK(has_focus("Edit Profile"));
  ana.key(Key::ArrowDown);
  ana.key(Key::ArrowRight);
  ana.key(Key::ArrowDown);
  CHECK(has_focus("Idle"));
  ana.key(Key::ArrowLeft);
  ana.key(Key::ArrowUp);
  CHECK(has_focus("Edit Profile"));
}

TEST_CASE(
    "own popout: who goes to the status menu across another row gets there, and who stays on that row opens its") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  ui::accounts::own_popout::toggle(ana.app, {{8, 700}, {300, 750}});
  ana.click("Online");
  REQUIRE(ana.shows("Do Not Disturb"));
  const toolkit::Rect accounts = ana.screen.find("Switch Accounts")->rect;
  ana.screen.move({accounts.max.x - 10, accounts.min.y + 4});
  for (int i = 0; i < 4; ++i) ana.frame();
  CHECK(ana.screen.find("Do Not Disturb"));
  for (int i = 0; i < 30; ++i) ana.frame();
  CHECK_FALSE(ana.screen.find("Do Not Disturb"));
}

}
