#include <doctest/doctest.h>

#include "app/account/account_switch.h"
#include "app/account/session.h"
#include "app/messages/drafts.h"
#include "app/navigation.h"
#include "app/wishes/channel_settings.h"
#include "app/wishes/settings.h"
#include "backend/commands/session.h"
#include "backend/events/session.h"
#include "discord/testing/edits.h"
#include "local/accounts.h"
#include "store/users.h"
#include "testing/signed_in.h"
#include "ui/profile/message_field.h"
#include "ui/profile/popout_host.h"

// Places that disappear while somebody types there.
namespace {

using namespace discord::testing;
using discord::model::AccountId;
using json::list, json::object;
using toolkit::Key;

struct Writer {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};

  std::vector<std::string> posts() {
    std::vector<std::string> posts;
    for (const auto& seen : server.seen("/channels/"))
      if (seen.method == "POST" && seen.path.ends_with("/messages")) posts.push_back(seen.body);
    return posts;
  }
  std::string draft() { return app::draft(ana.app, *app::place(ana.app).channel).text; }

  // A view that has opened by itself gets the next word only after Tab.
  void check_that_the_rest_is_lost() {
    server.settle();
    const size_t sent = posts().size();
    ana.type("the rest");
    ana.key(Key::Enter);
    CHECK(draft().empty());
    CHECK(posts().size() == sent);
    ana.key(Key::Tab);
    ana.type("hello");
    CHECK(draft() == "hello");
  }
};

TEST_CASE_FIXTURE(Writer, "the rest of what one writes isn't sent by the next account") {
  SUBCASE("a password that is changed") {
    ana.app.later(app::wishes::OpenUserSettings{"ACCOUNT"});
    ana.click("Password: Edit");
    ana.type("sec");
  }
  SUBCASE("that of another account") {
    app::begin_add_account(ana.app);
    ana.type("sec");
  }
  SUBCASE("one message after the other") {
    ana.type("sec");
    ana.key(Key::Enter);
  }
  const Person& ben = server.person("ben");
  const AccountId next{server.world.address, ben.id};
  ana.app.state<accounts::Saved>().list.push_back({.id = next});
  server.takes_command = [&](const backend::EventSender&, const base::Parcel& command) {
    return command.key() == &base::type_key<backend::commands::FindLogin>;
  };
  app::session_ended(ana.app, "a test");
  server.settle();
  using Use = backend::commands::FindLogin::Use;
  app::login_found(ana.app, {{{next}, Use::Continue, ana.app.state<app::Session>().number}, next, ben.token});
  check_that_the_rest_is_lost();
}

TEST_CASE_FIXTURE(Writer, "the rest of a channel's new topic isn't written to the chat when somebody deletes it") {
  ana.app.later(app::wishes::OpenChannelSettings{RECIPES});
  server.settle();
  ana.app.ctx().request_focus(toolkit::Id::of("channel_topic"));
  ana.type("Soups and ");
  remove_channel(server.world, server.channel(RECIPES));
  check_that_the_rest_is_lost();
}

TEST_CASE_FIXTURE(Writer, "a message in somebody's profile stays whole when they write first") {
  const Person& ben = server.person("ben");
  ui::profile::toggle_user_popout(ana.app, *store::user(ana.app.store(), ben.id), KITCHEN, {300, 60});
  server.settle();
  ana.app.ctx().request_focus(ui::profile::message_field_id(ben.id));
  ana.type("Soup ");
  const auto people = list({to_string(server.person("ana").id)});
  const json::Value channel = server.ask("ben", "POST", "/users/@me/channels", object({{"recipients", people}})).body;
  server.ask("ben", "POST", "/channels/" + std::string(channel["id"].text()) + "/messages",
             object({{"content", "Hungry?"}}));
  ana.type("at one?");
  ana.key(Key::Enter);
  REQUIRE(posts().size() == 1);
  CHECK(posts().back().contains("Soup at one?"));
}

}
