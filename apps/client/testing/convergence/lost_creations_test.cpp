#include <algorithm>

#include <doctest/doctest.h>

#include "app/account/account_switch.h"
#include "app/creations.h"
#include "app/messages/drafts.h"
#include "app/messages/new_threads.h"
#include "app/messages/outbox.h"
#include "app/navigation.h"
#include "discord/routes/channels.h"
#include "discord/routes/forums.h"
#include "store/channels.h"
#include "store/messages.h"
#include "store/scheduled_events.h"
#include "testing/convergence/lost_line.h"
#include "ui/add_server/add_server.h"
#include "ui/chat/new_thread_panel.h"
#include "ui/compose_tools/poll_dialog.h"
#include "ui/composer/uploads.h"
#include "ui/group_dm/invite_dialog.h"
#include "ui/server/server_dialogs.h"
#include "ui/server_events/event_wizard.h"

// If the answer to the creation of a post, server or event is lost, the thing exists all the same. It isn't created a
// second time.
namespace {

using namespace std::chrono_literals;
using discord::testing::Fate, discord::testing::GENERAL, discord::testing::KITCHEN, discord::testing::QUESTIONS,
    discord::testing::Seen;
using toolkit::Key;

struct Maker : testing::LostLine {
  void lose_answer(std::string path) {
    server.weather = [path, is_lost = false](const Seen& request) mutable {
      if (is_lost || request.method != "POST" || request.path != path) return Fate::Fine;
      is_lost = true;
      return Fate::LostAnswer;
    };
  }
  void write_post() {
    app::open_channel(ana.app, QUESTIONS);
    server.settle();
    ana.type("Rice");
    ana.key(Key::Enter);
    ana.type("How long does it keep?");
  }
  auto threads(discord::model::Snowflake parent) {
    return std::ranges::count_if(store::threads_of(ana.app.store(), parent), [&](discord::model::Snowflake thread) {
      return store::channel(ana.app.store(), thread)->name == "Rice";
    });
  }
};

}

TEST_CASE_FIXTURE(Maker, "what was made though its answer was lost counts as made") {
  SUBCASE("a post") {
    write_post();
    lose_answer("/channels/113/threads");
    ana.click("Post");
    pass(3s);
    CHECK(threads(QUESTIONS) == 1);
    CHECK(app::place(ana.app).channel != QUESTIONS);
  }
  SUBCASE("a thread, with its first message") {
    ui::chat::new_thread::open(ana.app, GENERAL);
    server.settle();
    lose_answer("/channels/111/threads");
    ana.type("Rice");
    ana.key(Key::Enter);
    pass(3s);
    CHECK(threads(GENERAL) == 1);
    const auto* history = store::history(ana.app.store(), *app::place(ana.app).channel);
    REQUIRE(history);
    REQUIRE(history->messages.size() == 1);
    CHECK(history->messages[0].content == "Rice");
  }
  SUBCASE("a poll") {
    ui::compose_tools::open_poll_dialog(ana.app, GENERAL);
    server.settle();
    lose_answer("/channels/111/messages");
    ana.type("Rice?");
    ana.key(Key::Enter);
    ana.type("Yes");
    ana.click("Post");
    pass(3s);
    const auto is_poll = [](const store::Message& message) { return message.poll.has_value(); };
    CHECK(std::ranges::count_if(store::history(ana.app.store(), GENERAL)->messages, is_poll) == 1);
    CHECK_FALSE(ana.shows("Allow Multiple Answers"));
  }
  SUBCASE("an event, made by keyboard alone") {
    const size_t before = store::upcoming_events(ana.app.store(), KITCHEN).size();
    ui::server_events::open_wizard(ana.app, KITCHEN);
    server.settle();
    lose_answer("/guilds/100/scheduled-events");
    ana.click("Next");
    ana.type("Rice night");
    ana.key(Key::Enter);
    ana.key(Key::Enter);
    pass(3s);
    CHECK(store::upcoming_events(ana.app.store(), KITCHEN).size() == before + 1);
    CHECK(ana.shows("Event created."));
  }
  SUBCASE("a group") {
    const auto path = [&](const char* name) { return "/users/@me/relationships/" + to_string(server.person(name).id); };
    for (const char* name : {"ben", "cleo"}) {
      server.ask("ana", "PUT", path(name), json::object({}));
      server.ask(name, "PUT", path("ana"), json::object({}));
    }
    ui::group_dm::open_new_message(ana.app);
    server.settle();
    lose_answer("/users/@me/channels");
    for (const char* name : {"be", "cle", ""}) {
      ana.type(name);
      ana.key(Key::Enter);
    }
    pass(3s);
    const auto is_group = [](const auto& entry) { return entry.second.type == discord::model::ChannelType::GroupDm; };
    CHECK(std::ranges::count_if(server.world.channels, [](const auto& entry) {
            return entry.second.record["type"].integer() == uint64_t(discord::model::ChannelType::GroupDm);
          }) == 1);
    CHECK(std::ranges::count_if(ana.app.store()->channels, is_group) == 1);
    CHECK(store::channel(ana.app.store(), *app::place(ana.app).channel)->recipients.size() == 2);
  }
  SUBCASE("a channel") {
    const size_t before = ana.app.store()->guild_channels.at(KITCHEN).size();
    ui::server::open_create_channel(ana.app, KITCHEN, discord::model::ChannelType::Text);
    server.settle();
    lose_answer("/guilds/100/channels");
    ana.type("Rice Night");
    ana.key(Key::Enter);
    pass(3s);
    CHECK(ana.app.store()->guild_channels.at(KITCHEN).size() == before + 1);
    CHECK(ana.shows("Created."));
  }
  SUBCASE("a server") {
    const size_t before = ana.app.store()->guilds.size();
    ui::add_server::open(ana.app);
    server.settle();
    ana.click("Create My Own");
    ana.click("For me and my friends");
    lose_answer("/guilds");
    ana.click("Create");
    pass(3s);
    CHECK(ana.app.store()->guilds.size() == before + 1);
    CHECK_FALSE(ana.shows("Customize Your Server"));
  }
  CHECK(errors() == 0);
}

TEST_CASE_FIXTURE(Maker, "what was begun before a reload isn't made a second time, and comes back if it is refused") {
  const char* path = "/channels/113/threads";
  const char* words = "How long does it keep?";
  bool shows_progress = true;
  SUBCASE("a post") {
    write_post();
  }
  SUBCASE("a post with a file, closed by Escape") {
    write_post();
    ui::composer::attach(ana.app, QUESTIONS, {{"rice.txt", std::make_shared<const std::string>("rice")}});
    path = "/channels/113/attachments";
    shows_progress = false;
  }
  SUBCASE("a poll") {
    ui::compose_tools::open_poll_dialog(ana.app, GENERAL);
    server.settle();
    ana.type("Rice?");
    ana.key(Key::Enter);
    ana.type("Yes");
    path = "/channels/111/messages";
    words = "Rice?";
  }
  const auto made = [&] {
    const auto is_poll = [](const store::Message& message) { return message.poll.has_value(); };
    const auto* general = store::history(ana.app.store(), GENERAL);
    return threads(QUESTIONS) + (general ? std::ranges::count_if(general->messages, is_poll) : 0);
  };
  for (const bool refuses : {true, false}) {
    server.weather = [=, is_held = false](const Seen& request) mutable {
      if (is_held || request.method != "POST" || request.path != path) return Fate::Fine;
      is_held = true;
      return Fate::LateRequest;
    };
    ana.click("Post");
    CHECK(ana.shows("Posting…"));
    if (!shows_progress) ana.key(Key::Escape);
    app::reload_account(ana.app);
    pass(3s);
    CHECK(app::is_sending(ana.app));
    CHECK(ana.shows("Posting…") == shows_progress);
    CHECK_FALSE(ana.screen.find("Post"));
    if (refuses) server.fault(path, {.status = 403, .method = "POST"});
    server.release();
    pass(5s);
    CHECK(made() == !refuses);
    CHECK_FALSE(app::is_sending(ana.app));
    if (!refuses) break;
    CHECK(errors() == 1);
    if (ana.screen.find("New Post")) ana.click("New Post");
    CHECK(ana.shows(words));
    if (!shows_progress) CHECK(ana.shows("rice.txt"));
  }
  CHECK(app::written_words(ana.app, QUESTIONS).empty());
  CHECK_FALSE(ana.shows("Posting…"));
  CHECK_FALSE(ana.shows("Allow Multiple Answers"));
}

TEST_CASE_FIXTURE(Maker, "what the last run has sent can't be sent again before it is known whether it arrived") {
  using discord::testing::Fault;
  const char* path = "/channels/111/threads";
  SUBCASE("a thread") {
    ui::chat::new_thread::open(ana.app, GENERAL);
    server.settle();
  }
  SUBCASE("a poll") {
    path = "/channels/111/messages";
    ui::compose_tools::open_poll_dialog(ana.app, GENERAL);
    server.settle();
    ana.type("Rice?");
    ana.key(Key::Enter);
  }
  ana.type("Rice");
  server.fault(path, {.kind = Fault::Stall, .method = "POST"});
  ana.screen.find("Post") ? ana.click("Post") : ana.key(Key::Enter);
  const std::string written = drafts::to_text(app::own_drafts(ana.app));

  server.gateway.hold(true);
  server.fault("/channels/111/messages", {.kind = Fault::Stall, .method = "GET"});
  testing::SignedIn next{server, "ana"};
  const app::AccountId account = *next.app.state<app::Session>().account;
  app::forget_drafts(next.app, account);
  app::drafts_read(next.app, account, written);
  app::take_up_thread(next.app, GENERAL);
  CHECK(app::draft(next.app, GENERAL).thread.empty());
  server.gateway.hold(false);
  server.settle();
  CHECK_FALSE(next.screen.find("Post"));
  server.release();
  pass(3s);
  CHECK(app::draft(next.app, GENERAL).put_away.empty());
  CHECK_FALSE(app::draft(next.app, GENERAL).poll);
}

TEST_CASE_FIXTURE(Maker, "a failure is told to whoever is cut off for long") {
  write_post();
  lose_answer("/channels/113/threads");
  be_cut_off(8);
  pass(1s);
  ana.click("Post");
  pass(19s);
  CHECK(errors() == 0);
  pass(4s);
  CHECK(errors() == 1);
  CHECK(ana.shows("How long does it keep?"));
}
