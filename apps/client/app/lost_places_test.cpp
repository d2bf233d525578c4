#include <doctest/doctest.h>

#include "app/account/account_switch.h"
#include "app/account/session.h"
#include "app/awaited_channels.h"
#include "app/desktop/leaving.h"
#include "app/messages/drafts.h"
#include "app/navigation.h"
#include "app/requests.h"
#include "app/wishes/settings.h"
#include "discord/routes/channels.h"
#include "discord/routes/guild_settings.h"
#include "discord/routes/guilds.h"
#include "discord/testing/edits.h"
#include "store/channels.h"
#include "store/guilds.h"
#include "testing/signed_in.h"
#include "toolkit/text_gaps.h"

namespace {

using namespace discord::testing;
using discord::model::Snowflake;
using json::object;

const std::string OUT = "You are no longer in \"Kitchen Table\".";

struct Kitchen {
  testing::Server server;
  testing::SignedIn ana{server, "ana"}, ben{server, "ben"};

  Guild& kitchen() { return server.guild(KITCHEN); }
  void hide(Snowflake channel) {
    const json::Value nobody = object({{"id", KITCHEN}, {"type", 0}, {"allow", "0"}, {"deny", "1024"}});
    change_channel(server.world, server.channel(channel), object({{"permission_overwrites", json::list({nobody})}}));
  }
};

}

TEST_CASE_FIXTURE(Kitchen,
                  "whoever stands in a place that is taken from them is told where it went, and keeps their words") {
  ben.type("Does anybody");
  std::string told;
  SUBCASE("thrown out, until they are let in again") {
    remove_member(server.world, kitchen(), server.person("ben").id);
    CHECK(ben.shows(OUT));
    add_member(server.world, kitchen(), server.person("ben").id);
    ben.settle();
    ben.screen.advance(1);  // it fades
    CHECK_FALSE(ben.shows(OUT));
    app::open_channel(ben.app, GENERAL);
    ben.settle();
    remove_member(server.world, kitchen(), server.person("ben").id);
    told = OUT;
  }
  SUBCASE("the server deleted") {
    remove_guild(server.world, kitchen());
    told = OUT;
  }
  SUBCASE("the channel deleted") {
    remove_channel(server.world, server.channel(GENERAL));
    told = "\"general\" was deleted.";
  }
  SUBCASE("the channel hidden") {
    hide(GENERAL);
    told = "You can't see \"general\" any more.";
  }
  CHECK(ben.shows(told));
  CHECK(ben.shows("Does anybody"));
  ben.click("Copy Text");
  CHECK_FALSE(ben.shows(told));
}

TEST_CASE_FIXTURE(Kitchen, "what was written in other channels, or is refused there, is in the notice, too") {
  ben.type("Does anybody");
  app::open_channel(ben.app, RECIPES);
  ben.settle();
  server.gateway.hold(true);
  remove_member(server.world, kitchen(), server.person("ben").id);
  ben.type("Half a loaf");
  ben.key(toolkit::Key::Enter);
  server.gateway.hold(false);
  CHECK(ben.shows(OUT));
  CHECK(ben.shows("Does anybody\nHalf a loaf"));
  CHECK_FALSE(ben.shows("Message failed to send"));
}

TEST_CASE_FIXTURE(Kitchen, "a refusal that comes before the word of the loss gives way to the notice") {
  server.fault("/channels/111/messages", {.status = 403, .code = 50001, .method = "POST"});
  ben.type("Half a loaf");
  ben.key(toolkit::Key::Enter);
  CHECK(ben.shows("Message failed to send"));
  remove_member(server.world, kitchen(), server.person("ben").id);
  CHECK(ben.shows(OUT));
  CHECK(ben.shows("Half a loaf"));
  CHECK_FALSE(ben.shows("Message failed to send"));
}

TEST_CASE_FIXTURE(Kitchen, "words are told once, by the line of the last loss") {
  ben.type("Does anybody");
  remove_channel(server.world, server.channel(GENERAL));
  CHECK(ben.shows("was deleted"));
  remove_guild(server.world, kitchen());
  CHECK(ben.shows(OUT));
  CHECK(ben.shows("Does anybody"));
  CHECK_FALSE(ben.shows("was deleted"));
}

TEST_CASE_FIXTURE(Kitchen, "lost places of one name have a notice each") {
  change_channel(server.world, server.channel(RECIPES), object({{"name", "general"}}));
  ben.type("Does anybody");
  app::open_channel(ben.app, RECIPES);
  ben.type("Half a loaf");
  for (const Snowflake channel : {GENERAL, RECIPES}) remove_channel(server.world, server.channel(channel));
  CHECK(ben.shows("Does anybody"));
  CHECK(ben.shows("Half a loaf"));
}

TEST_CASE_FIXTURE(Kitchen, "a file for a deleted channel goes with it, and nobody who quits is asked about that") {
  app::open_channel(ben.app, RECIPES);
  app::draft(ben.app, GENERAL)
      .files.push_back(drafts::attached({"cake.txt", std::make_shared<const std::string>("flour")}));
  ben.settle();
  CHECK(app::losses(ben.app).files);
  remove_channel(server.world, server.channel(GENERAL));
  ben.settle();
  CHECK_FALSE(app::losses(ben.app).files);
}

TEST_CASE_FIXTURE(Kitchen, "a deleted channel keeps its draft while something is being pasted there") {
  app::open_channel(ben.app, RECIPES);
  app::draft(ben.app, GENERAL)
      .files.push_back(drafts::attached({"cake.txt", std::make_shared<const std::string>("flour")}));
  toolkit::waiting_fields(ben.app.ctx())[app::message_box(ben.app, GENERAL)];
  remove_channel(server.world, server.channel(GENERAL));
  ben.settle();
  CHECK(app::own_drafts(ben.app).contains(GENERAL));
}

TEST_CASE_FIXTURE(Kitchen, "an edit on its way is in the notice, and isn't told a second time when it is refused") {
  ben.type("soup");
  ben.key(toolkit::Key::Enter);
  ben.key(toolkit::Key::ArrowUp);
  ben.type("s");
  server.fault("/channels/111/messages", {.kind = Fault::Stall, .method = "PATCH"});
  ben.key(toolkit::Key::Enter);
  remove_member(server.world, kitchen(), server.person("ben").id);
  CHECK(ben.shows("soups"));
  server.release();
  ben.settle();
  CHECK(ben.shows(OUT));
  CHECK_FALSE(ben.shows("Couldn't edit message"));
}

TEST_CASE_FIXTURE(Kitchen, "words whose place has gone are told at every start, until their writer closes the notice") {
  ben.type("Does anybody");
  app::open_channel(ben.app, RECIPES);
  ben.settle();
  std::string told;
  SUBCASE("thrown out") {
    remove_member(server.world, kitchen(), server.person("ben").id);
    told = OUT;
  }
  SUBCASE("deleted, which isn't the open channel") {
    remove_channel(server.world, server.channel(GENERAL));
    told = "\"general\" was deleted.";
  }
  CHECK(ben.shows(told));
  CHECK(ben.shows("Does anybody"));
  const auto start_again = [&](testing::SignedIn& from, testing::SignedIn& next) {
    const app::AccountId account = *next.app.state<app::Session>().account;
    app::forget_drafts(next.app, account);
    app::drafts_read(next.app, account, drafts::to_text(app::own_drafts(from.app)));
  };
  testing::SignedIn second(server, "ben"), third(server, "ben");
  start_again(ben, second);
  CHECK(second.shows(told));
  CHECK(second.shows("Does anybody"));
  second.click("Copy Text");
  start_again(second, third);
  CHECK_FALSE(third.shows("Does anybody"));
}

TEST_CASE_FIXTURE(Kitchen, "a notice that has outlasted a reload ends when its user is let in again") {
  ben.type("Does anybody");
  remove_member(server.world, kitchen(), server.person("ben").id);
  ben.settle();
  app::reload_account(ben.app);
  CHECK(ben.shows(OUT));
  add_member(server.world, kitchen(), server.person("ben").id);
  ben.settle();
  ben.screen.advance(1);
  CHECK_FALSE(ben.shows(OUT));
  app::open_channel(ben.app, GENERAL);
  CHECK(ben.shows("Does anybody"));
}

TEST_CASE_FIXTURE(Kitchen, "nobody but their writer sees the words in a notice, who finds them after the next login") {
  ben.type("Does anybody");
  remove_member(server.world, kitchen(), server.person("ben").id);
  REQUIRE(ben.shows("Does anybody"));
  app::session_ended(ben.app, "a test");
  CHECK_FALSE(ben.shows("Does anybody"));
  app::login_with_token(ben.app, server.person("ben").token, server.world.address);
  CHECK(ben.shows("Does anybody"));
  app::log_out(ben.app);
  app::answer_leaving(ben.app, true);
  CHECK_FALSE(ben.shows("Does anybody"));
}

TEST_CASE_FIXTURE(Kitchen, "nobody is told of what they have left or deleted themselves, nor of an outage") {
  ana.type("Does anybody");
  ben.type("Does anybody");
  SUBCASE("left; the gateway tells of it before the answer, or much later") {
    for (const bool is_late : {false, true}) {
      server.gateway.hold(is_late);
      app::request(ben.app, discord::routes::leave_guild(KITCHEN));
      ben.settle();
      server.gateway.hold(false);
      ben.settle();
      REQUIRE_FALSE(store::guild(ben.app.store(), KITCHEN));
      CHECK_FALSE(ben.shows(OUT));
      add_member(server.world, kitchen(), server.person("ben").id);
      ben.settle();
      app::open_channel(ben.app, GENERAL);
    }
    remove_member(server.world, kitchen(), server.person("ben").id);
    CHECK(ben.shows(OUT));  // the next time it isn't their doing
  }
  SUBCASE("a channel") {
    app::request(ana.app, discord::routes::delete_channel(GENERAL));
    CHECK_FALSE(ana.shows("was deleted"));
    CHECK(ben.shows("was deleted"));
  }
  SUBCASE("their login") {
    app::reload_account(ben.app);
    CHECK_FALSE(ben.shows(OUT));
    app::log_out(ben.app);
    CHECK_FALSE(ben.shows(OUT));
  }
  SUBCASE("an outage") {
    for (const char* told : {"GUILD_DELETE", "GUILD_CREATE"})
      server.world.tell_guild(kitchen(), told, object({{"id", KITCHEN}, {"unavailable", true}}));
    CHECK(ben.shows("Does anybody"));
    CHECK(app::place(ben.app).channel == GENERAL);
  }
}

TEST_CASE_FIXTURE(Kitchen, "who has the settings of a server open is told of its end, wherever they were before") {
  app::open_home_page(ben.app, app::HomePage::Friends);
  app::wishes::OpenServerSettings{KITCHEN}(ben.app);
  ben.settle();
  remove_guild(server.world, kitchen());
  CHECK(ben.shows(OUT));
}

TEST_CASE_FIXTURE(Kitchen, "a conversation that its user closes on another device isn't opened by its next message") {
  const Snowflake id = app::conversation_with(ben.app, server.person("dan").id);
  app::open_channel(ben.app, id);
  ben.settle();
  const auto open = app::place(ben.app).channel;
  REQUIRE(store::channel(ben.app.store(), *open));
  server.ask("ben", "DELETE", "/channels/" + to_string(*open));
  ben.settle();
  post_message(server.world, server.channel(*open), server.person("dan"), object({{"content", "Hello?"}}));
  ben.settle();
  CHECK(store::channel(ben.app.store(), *open));
  CHECK(app::place(ben.app).home);
}
