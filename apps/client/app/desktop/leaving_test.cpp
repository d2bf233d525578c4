#include <algorithm>

#include <doctest/doctest.h>

#include "app/account/account_switch.h"
#include "app/account/own_status.h"
#include "app/account/session.h"
#include "app/creations.h"
#include "app/desktop/leaving.h"
#include "app/desktop/window.h"
#include "app/messages/drafts.h"
#include "app/messages/message_actions.h"
#include "app/people/friend_changes.h"
#include "app/settings/notification_settings.h"
#include "app/wishes/settings.h"
#include "discord/routes/channels.h"
#include "main/frame_steps.h"
#include "store/messages.h"
#include "testing/signed_in.h"

namespace {

using discord::testing::Fault;
using toolkit::Key, toolkit::WindowCommand;

struct Window {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};

  // True: the program goes on.
  bool close() {
    const auto& output = ana.screen.frame([&](toolkit::Context& ctx) {
      ctx.input().window.close_requested = true;
      client::run_frame(ana.app, ctx);
    });
    return std::ranges::count(output.commands, WindowCommand::CancelClose, &WindowCommand::kind) > 0;
  }
};

}

TEST_CASE_FIXTURE(Window, "leaving: a closed window waits for a message on its way, then asks") {
  CHECK_FALSE(close());
  SUBCASE("it arrives") {
    ana.type("soup");
    ana.screen.key(Key::Enter);
    ana.frame();
    REQUIRE(close());
    server.settle();
    CHECK_FALSE(close());
  }
  SUBCASE("it is refused, and the window stays to tell") {
    server.fault("/channels/111/messages", {.status = 403, .code = 50013, .method = "POST"});
    ana.type("soup");
    ana.screen.key(Key::Enter);
    ana.frame();
    REQUIRE(close());
    server.settle();
    CHECK(ana.app.state<app::Leaving>().endings.empty());
    CHECK(ana.shows("Message failed to send"));
  }
  SUBCASE("the user gives it up or doesn't") {
    server.fault("/channels/111/messages", {.kind = Fault::RateLimit, .method = "POST", .seconds = 30});
    ana.type("soup");
    ana.key(Key::Enter);
    REQUIRE(close());
    CHECK_FALSE(ana.shows("Quit anyway?"));
    ana.screen.advance(4);
    REQUIRE(ana.shows("Quit anyway?"));
    ana.click("Cancel");
    CHECK(ana.app.state<app::Leaving>().endings.empty());
    CHECK(close());
    ana.screen.advance(4);
    REQUIRE(ana.shows("Quit anyway?"));
    ana.click("Quit");
    CHECK_FALSE(close());
  }
}

TEST_CASE_FIXTURE(Window, "leaving: a setting on its way is waited for, and isn't lost without a word") {
  server.fault("/users/@me/guilds/settings", {.kind = Fault::Stall});
  app::change_server_notifications(ana.app, discord::testing::KITCHEN, {.hide_muted_channels = true});
  server.settle();
  CHECK(close());
  SUBCASE("it arrives") {
    server.release();
    server.settle();
  }
  SUBCASE("it doesn't") {
    ana.screen.advance(4);
    REQUIRE(ana.shows("Careful — you have unsaved changes!"));
    ana.click("Quit");
  }
  CHECK_FALSE(close());
}

TEST_CASE_FIXTURE(Window, "leaving: what was typed in a form isn't lost without a word") {
  SUBCASE("that waits to be saved") {
    ana.app.later(app::wishes::OpenServerSettings{discord::testing::KITCHEN, "OVERVIEW"});
    ana.click("SERVER NAME");
  }
  SUBCASE("with buttons of its own") {
    ana.app.later(app::wishes::OpenServerSettings{discord::testing::KITCHEN, "GUILD_TEMPLATES"});
    ana.click("Template Title*");
  }
  SUBCASE("of a dialog") {
    ana.click("Create Channel");
  }
  CHECK_FALSE(close());
  ana.type("soup");
  CHECK(close());
  REQUIRE(ana.shows("Careful — you have unsaved changes!"));
  ana.key(Key::Escape);
  CHECK(ana.shows("soup"));
  CHECK(close());
  ana.click("Quit");
  CHECK_FALSE(close());
}

TEST_CASE_FIXTURE(Window, "leaving: whatever the user has asked for is waited for") {
  using discord::testing::GENERAL;
  const auto message = store::history(ana.app.store(), GENERAL)->messages.front().id;
  server.fault("/", {.kind = Fault::Stall, .times = 1});
  SUBCASE("a reaction") {
    app::add_reaction(ana.app, GENERAL, message, {.name = "🐙"});
  }
  SUBCASE("a status") {
    app::set_status(ana.app, "dnd");
  }
  SUBCASE("a friendship that ends") {
    app::change_friendship(ana.app, server.person("ben").id, false, "Friends");
  }
  SUBCASE("a new thread") {
    app::create(ana.app, discord::routes::create_thread(GENERAL, "soup", discord::model::ChannelType::PublicThread),
                "soup", app::threads_in(GENERAL), [](app::App&, const auto&) {});
  }
  server.settle();
  CHECK(close());
  server.release();
  server.settle();
  CHECK_FALSE(close());
}

TEST_CASE_FIXTURE(
    Window,
    "leaving: a message that is being deleted is waited for by a log-out, and where no next start would go on") {
  using discord::testing::GENERAL;
  server.weather = [](const auto&) { return discord::testing::Fate::LateRequest; };
  app::delete_message(ana.app, GENERAL, store::history(ana.app.store(), GENERAL)->messages.front().id);
  server.settle();
  CHECK(app::losses(ana.app).changes);  // nothing is kept here
  CHECK(app::losses(ana.app, *ana.app.state<app::Session>().account).changes);
  server.weather = {};
  server.release();
  server.settle();
  CHECK_FALSE(app::losses(ana.app, *ana.app.state<app::Session>().account).any());
}

TEST_CASE_FIXTURE(Window, "leaving: what must end first runs only when nothing is in the way") {
  bool has_run = false;
  ana.type("a draft that this machine can't keep");
  app::leave(ana.app, [&](app::App&) { has_run = true; });
  CHECK_FALSE(has_run);
  REQUIRE(ana.shows("Quit anyway?"));
  ana.click("Quit");
  CHECK(has_run);
}

TEST_CASE_FIXTURE(Window, "leaving: a second start asks before it ends a call, and who stays keeps the window") {
  bool stays = false;
  app::leave(ana.app, {}, [&](app::App&) { stays = true; }, true);
  REQUIRE(ana.shows("You are in a call."));
  ana.click("Cancel");
  CHECK(stays);
  CHECK(app::may_quit_at_once(ana.app));
}

TEST_CASE_FIXTURE(Window,
                  "leaving: logging out names the places of what it would delete, and deletes nothing unasked") {
  ana.type("half a recipe");
  app::log_out(ana.app);
  REQUIRE(ana.shows("Log out anyway?"));
  CHECK(ana.shows("#general"));
  CHECK_FALSE(ana.shows("Quit anyway?"));
  const auto is_signed_in = [&] { return ana.app.state<app::Session>().account.has_value(); };
  SUBCASE("the user stays") {
    ana.click("Cancel");
    CHECK(is_signed_in());
    CHECK(app::draft(ana.app, discord::testing::GENERAL).text == "half a recipe");
  }
  SUBCASE("or goes") {
    ana.click("Log Out");
    CHECK_FALSE(is_signed_in());
  }
  SUBCASE("the desktop ends before they have answered") {
    CHECK_FALSE(app::log_out_at_exit(ana.app));
    CHECK(is_signed_in());
    CHECK(app::draft(ana.app, discord::testing::GENERAL).text == "half a recipe");
  }
  SUBCASE("or closes the window, too") {
    REQUIRE(close());
    REQUIRE(ana.shows("Log out anyway?"));
    ana.click("Log Out");
    CHECK_FALSE(is_signed_in());
    CHECK_FALSE(close());
  }
}

TEST_CASE_FIXTURE(Window, "leaving: logging out waits for a message on its way") {
  ana.type("soup");
  ana.screen.key(Key::Enter);
  ana.frame();
  app::log_out(ana.app);
  CHECK(ana.app.state<app::Session>().account);
  server.settle();
  CHECK_FALSE(ana.app.state<app::Session>().account);
  CHECK(server.seen("/channels/111/messages").size() > 0);
}

TEST_CASE_FIXTURE(Window, "leaving: whoever logs out is logged out although the desktop ends meanwhile") {
  server.fault("/channels/111/messages", {.kind = Fault::Stall, .method = "POST"});
  ana.type("soup");
  ana.screen.key(Key::Enter);
  app::log_out(ana.app);
  server.settle();
  CHECK(ana.app.state<app::Session>().account);
  CHECK(app::log_out_at_exit(ana.app));
  server.settle();
  CHECK_FALSE(ana.app.state<app::Session>().account);
  CHECK(server.seen("/auth/logout").size() == 1);
}

TEST_CASE_FIXTURE(Window, "leaving: whoever logs out and quits is logged out first, also at the server") {
  SUBCASE("while a message is on its way") {
    ana.type("soup");
    ana.screen.key(Key::Enter);
    ana.frame();
  }
  SUBCASE("at once") {}
  app::log_out(ana.app);
  CHECK(close());
  server.settle();
  CHECK_FALSE(ana.app.state<app::Session>().account);
  CHECK(server.seen("/auth/logout").size() == 1);
  CHECK_FALSE(close());
}
