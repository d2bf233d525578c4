#include <doctest/doctest.h>

#include "app/account/session.h"
#include "app/events/session_events.h"
#include "app/messages/chat_sight.h"
#include "app/messages/drafts.h"
#include "app/messages/history.h"
#include "app/messages/message_actions.h"
#include "app/messages/outbox.h"
#include "app/messages/send_message.h"
#include "app/navigation.h"
#include "app/people/invites.h"
#include "app/wishes/settings.h"
#include "backend/read_account.h"
#include "discord/testing/edits.h"
#include "discord/testing/records.h"
#include "store/messages.h"
#include "store/read_states.h"
#include "testing/convergence/lost_line.h"

// Messages that the user hasn't seen aren't marked as read, whatever the connection or a window does.
namespace {

using namespace std::chrono_literals;
using discord::testing::GENERAL, discord::testing::KITCHEN, discord::testing::RECIPES;

struct Missed : testing::LostLine {
  void write(const char* text) {
    post_message(server.world, server.channel(GENERAL), server.person("ben"), json::object({{"content", text}}));
  }
  bool is_unread() { return store::channel_unread(ana.app.store(), GENERAL); }
  void touch() {
    ana.key(toolkit::Key::ArrowRight);
    pass(3s);
  }
};

}

TEST_CASE_FIXTURE(Missed, "messages behind a page that failed come by themselves, and count as unread until then") {
  int status = 0;
  SUBCASE("the service has a fault") {
    status = 503;
  }
  SUBCASE("a proxy that is starting knows no such page") {
    status = 404;
  }
  SUBCASE("or refuses it") {
    status = 403;
  }
  server.fault("/channels/111/messages", {.status = status, .method = "GET", .times = 3});
  server.gateway.forget();
  be_cut_off(1);
  write("the oven is on");
  for (int seconds = 0; !ana.shows("Retry") && seconds < 20; ++seconds) pass(1s);
  write("smoke!");
  pass(1s);
  CHECK(ana.shows("smoke!"));
  CHECK_FALSE(ana.shows("the oven is on"));
  CHECK(ana.shows("Retry"));
  CHECK(is_unread());
  CHECK(errors() == 1);

  pass(20s);
  CHECK(ana.shows("the oven is on"));
  CHECK_FALSE(ana.shows("Retry"));
  touch();
  CHECK_FALSE(is_unread());
}

TEST_CASE_FIXTURE(Missed, "whoever reads far up has that place read anew at once, not all that was written since") {
  discord::testing::Channel& recipes = server.channel(RECIPES);
  for (int i = 0; i < 300; ++i)
    keep_message(server.world, recipes, server.person("ben"), json::object({{"content", std::to_string(i)}}));
  const auto far_up = discord::model::id_from(recipes.messages[60]["id"].text());
  for (const auto message : {std::optional<discord::model::Snowflake>(), far_up}) {
    app::go_to_channel(ana.app, RECIPES, message);
    pass(60s);
  }
  const store::HistoryState& list = *store::history(ana.app.store(), RECIPES);
  REQUIRE(list.is_scrolled_up());
  REQUIRE(list.messages.size() > 200);
  const size_t pages = server.seen("/channels/112/messages?").size();
  server.gateway.forget();
  server.gateway.drop({});
  for (int i = 0; i < 1000; ++i)
    keep_message(server.world, recipes, server.person("ben"), json::object({{"content", std::to_string(i)}}));
  remove_messages(server.world, recipes, [&](const json::Value& one) { return one["content"].text() == "62"; });
  const auto& connection = ana.app.state<app::Session>().connection;
  for (pass(100ms, 100ms); connection != app::Connection::Connected;) pass(100ms, 100ms);
  pass(1s);
  const auto gone = [](const store::Message& one) { return one.content == "62"; };
  CHECK(std::ranges::none_of(list.messages, gone));
  CHECK(std::ranges::any_of(list.messages, [&](const store::Message& one) { return one.id == far_up; }));
  pass(60s);
  CHECK(server.seen("/channels/112/messages?").size() <= pages + 3);
  touch();
  CHECK(app::chat_looked_at(ana.app) == RECIPES);  // otherwise each message there would bring a notification

  const json::Value& missed = recipes.messages[recipes.messages.size() - 100];
  app::go_to_channel(ana.app, RECIPES, discord::model::id_from(missed["id"].text()));
  pass(10s);
  CHECK(ana.shows(missed["content"].text()));
}

TEST_CASE_FIXTURE(Missed, "a list is read anew before the addresses of its files expire") {
  pass(3s);
  const auto pages = [&] { return server.seen("/channels/111/messages?").size(); };
  const size_t before = pages();
  pass(11h, 40s);
  CHECK(pages() == before);
  pass(2h, 40s);
  CHECK(pages() > before);
}

TEST_CASE_FIXTURE(Missed, "a message of which only the channel's record tells is fetched") {
  pass(3s);
  keep_message(server.world, server.channel(GENERAL), server.person("ben"), json::object({{"content", "smoke!"}}));
  change_channel(server.world, server.channel(GENERAL), json::object({{"topic", "bread"}}));
  pass(3s);
  CHECK(ana.shows("smoke!"));
}

TEST_CASE_FIXTURE(Missed, "a message behind the settings stays unread until they are closed") {
  pass(3s);
  app::wishes::OpenUserSettings{"APPEARANCE"}(ana.app);
  pass(1s);
  write("smoke!");
  pass(5s);
  CHECK(is_unread());
  app::wishes::CloseSettings{}(ana.app);
  pass(3s);
  CHECK_FALSE(is_unread());
}

TEST_CASE_FIXTURE(Missed, "a message that failed ones push out of sight is new until it was there") {
  server.fault("/channels/111/messages", {.status = 403, .method = "POST", .times = 6});
  const char* text = "salt\nflour\nwater\nyeast\noil";
  SUBCASE("all of it") {}
  SUBCASE("but for its lower edge") {
    text = "salt\nflour\nwater";
  }
  for (int i = 0; i < 6; ++i) app::send_message(ana.app, GENERAL, text);
  touch();
  CHECK_FALSE(ana.shows("new message"));
  write("smoke!");
  touch();
  CHECK(is_unread());
  CHECK(ana.shows("1 new message since"));
  ana.screen.advance(2);  // after sending, the list stays at its end for a while
  app::jump_to_unread(ana.app);
  pass(3s);
  CHECK(ana.shows("smoke!"));
  CHECK_FALSE(is_unread());
}

TEST_CASE_FIXTURE(Missed, "what was deleted behind messages that failed leaves nothing unread") {
  server.fault("/channels/111/messages", {.status = 403, .method = "POST", .times = 6});
  for (int i = 0; i < 6; ++i) app::send_message(ana.app, GENERAL, "salt\nflour\nwater\nyeast\noil");
  touch();
  write("smoke!");
  touch();
  REQUIRE(is_unread());
  const std::string message(server.channel(GENERAL).messages.back()["id"].text());
  server.ask("ben", "DELETE", "/channels/111/messages/" + message);
  touch();
  CHECK_FALSE(is_unread());
}

TEST_CASE_FIXTURE(Missed, "what comes while nobody is there is new until its user touches something") {
  pass(3s);
  touch();
  SUBCASE("they have left") {
    pass(2min);
    write("smoke!");
  }
  SUBCASE("and another channel has opened by itself") {
    app::go_to_channel(ana.app, RECIPES);
    pass(2min);
    remove_channel(server.world, server.channel(RECIPES));
    pass(3s);
    write("smoke!");
  }
  SUBCASE("the line was away, though they were there a moment ago") {
    be_cut_off(1);
    write("smoke!");
  }
  SUBCASE("and the session is lost") {
    server.gateway.forget();
    write("smoke!");
  }
  SUBCASE("the machine slept") {
    server.gateway.forget();
    clock.pass(1h);
    write("smoke!");
  }
  pass(30s);
  CHECK(ana.shows("smoke!"));
  CHECK(is_unread());
  CHECK(ana.shows("1 new message since"));
  touch();
  CHECK_FALSE(is_unread());
  CHECK(ana.shows("1 new message since"));
}

TEST_CASE_FIXTURE(Missed, "what was missed before a start is new, though one writes there while it still connects") {
  pass(3s);
  const std::string last_time = to_text(discord::testing::ready(server.world, server.person("ana"), ""));
  write("smoke!");
  server.gateway.hold(true);
  app::reload_account(ana.app);
  app::snapshot_read(ana.app, backend::read_snapshot(last_time));
  server.settle();
  app::send_message(ana.app, GENERAL, "on my way");
  server.settle();
  ana.screen.event(toolkit::event::WindowFocus{false});
  pass(12s);  // the client first waits for READY
  server.release();
  pass(3s);
  CHECK(app::draft(ana.app, GENERAL).outbox.sent.empty());
  CHECK(ana.app.state<app::Session>().connection == app::Connection::Connecting);
  server.gateway.hold(false);
  pass(10s);
  CHECK(is_unread());
}

TEST_CASE_FIXTURE(Missed, "what was read before a start isn't new, though one writes there while it still connects") {
  pass(3s);
  const std::string last_time = to_text(discord::testing::ready(server.world, server.person("ana"), ""));
  write("smoke!");
  pass(3s);
  touch();
  REQUIRE_FALSE(is_unread());
  server.gateway.hold(true);
  app::reload_account(ana.app);
  app::snapshot_read(ana.app, backend::read_snapshot(last_time));
  app::send_message(ana.app, GENERAL, "good morning");
  server.settle();
  ana.screen.event(toolkit::event::WindowFocus{false});
  server.release();
  pass(3s);
  server.gateway.hold(false);
  pass(10s);
  CHECK(app::draft(ana.app, GENERAL).outbox.sent.empty());
  CHECK_FALSE(is_unread());
}

TEST_CASE_FIXTURE(Missed, "a question stays read that is answered before the gateway has connected") {
  pass(3s);
  server.gateway.forget();
  be_cut_off(4);
  post_message(server.world, server.channel(RECIPES), server.person("ben"), json::object({{"content", "salt?"}}));
  app::open_channel(ana.app, RECIPES);
  touch();
  REQUIRE(ana.app.state<app::Session>().connection != app::Connection::Connected);
  REQUIRE(ana.shows("salt?"));
  app::send_message(ana.app, RECIPES, "a little");
  server.settle();
  app::open_channel(ana.app, GENERAL);
  pass(40s);
  CHECK(ana.app.state<app::Session>().connection == app::Connection::Connected);
  CHECK_FALSE(store::channel_unread(ana.app.store(), RECIPES));
}

TEST_CASE_FIXTURE(Missed, "what is read on another device meanwhile isn't called new") {
  pass(2min);
  write("smoke!");
  pass(1s);
  CHECK(ana.shows("1 new message since"));
  const std::string message(server.channel(GENERAL).messages.back()["id"].text());
  SUBCASE("while this one is connected") {}
  SUBCASE("while this one has lost its session") {
    server.gateway.forget();
  }
  server.ask("ana", "POST", "/channels/111/messages/" + message + "/ack");
  pass(10s);
  CHECK_FALSE(ana.shows("1 new message since"));
  CHECK_FALSE(ana.shows("NEW"));
}

TEST_CASE_FIXTURE(Missed, "whoever has missed nothing in an outage reads on without touching anything") {
  touch();
  be_cut_off(1);
  pass(20s);
  write("smoke!");
  pass(3s);
  CHECK_FALSE(is_unread());
}

TEST_CASE_FIXTURE(Missed, "whoever only moves the mouse reads along, which an uncovered pointer doesn't tell") {
  using namespace toolkit::event;
  bool is_there = true;
  touch();
  SUBCASE("the mouse moves") {}
  SUBCASE("a notification covers it for a while") {
    is_there = false;
  }
  for (float x = 500; x < 504; ++x) {
    pass(40s);
    ana.screen.event(PointerGone{});
    ana.screen.event(PointerMoved{{is_there ? x : 500, 300}});
  }
  write("smoke!");
  pass(3s);
  CHECK(is_unread() != is_there);
}

TEST_CASE_FIXTURE(Missed, "who may not read what was written before keeps what came, and isn't told that nothing was") {
  constexpr const char *BARRED = "You don't have permission to read older messages in this channel.",
                       *START = "This is the start of the #general channel.";
  const auto permit = [&](bool allowed) {
    const auto denied = json::object({{"id", KITCHEN}, {"type", 0}, {"allow", "0"}, {"deny", allowed ? "0" : "65536"}});
    change_channel(server.world, server.channel(GENERAL),
                   json::object({{"permission_overwrites", json::list({denied})}}));
    pass(3s);
  };
  permit(false);
  testing::SignedIn ben{server, "ben"};
  app::go_to_channel(ben.app, GENERAL);
  post_message(server.world, server.channel(GENERAL), server.person("dan"), json::object({{"content", "smoke!"}}));
  pass(3s);
  server.gateway.forget();
  server.gateway.drop({});
  pass(10s);
  CHECK(ben.shows("smoke!"));
  CHECK(ben.shows(BARRED));
  CHECK_FALSE(ben.shows(START));
  permit(true);
  CHECK(ben.shows("The bread is out of the oven"));
  CHECK(ben.shows(START));
  CHECK_FALSE(ben.shows(BARRED));
}

TEST_CASE_FIXTURE(Missed, "a question that came while a message of one's own waited for the line stays unread") {
  pass(3s);
  server.weather = [](const discord::testing::Seen&) { return discord::testing::Fate::LostRequest; };
  be_cut_off(5);
  server.settle();
  const std::string question = "when do you arrive, <@" + to_string(server.person("ana").id) + ">?";
  bool is_earlier = false;
  SUBCASE("it was written later") {}
  SUBCASE("it was written earlier, and not heard") {
    is_earlier = true;
  }
  if (is_earlier) write(question.c_str());
  app::send_message(ana.app, GENERAL, "I'm in the train");
  app::send_message(ana.app, GENERAL, "and it stands");
  app::go_to_channel(ana.app, RECIPES);
  touch();
  if (!is_earlier) write(question.c_str());
  SUBCASE("the session is resumed") {}
  SUBCASE("the session is lost") {
    server.gateway.forget();
  }
  pass(30s);
  server.weather = {};
  pass(60s);
  CHECK(server.channel(GENERAL).messages.back()["content"].text() == "and it stands");
  CHECK(is_unread());
  CHECK(store::mention_count(ana.app.store(), GENERAL) == 1);
  CHECK(server.person("ana").mentions[GENERAL] == 1);
  app::go_to_channel(ana.app, GENERAL);
  touch();
  CHECK_FALSE(is_unread());
  CHECK(server.person("ana").mentions[GENERAL] == 0);
}

TEST_CASE_FIXTURE(Missed, "a question stays unread if one sends something there from another channel") {
  app::go_to_channel(ana.app, RECIPES);
  write("is there soup?");
  pass(3s);
  REQUIRE(is_unread());
  app::send_message(ana.app, GENERAL, "Look at this");
  pass(3s);
  CHECK(server.channel(GENERAL).messages.back()["content"].text() == "Look at this");
  CHECK(is_unread());
}

TEST_CASE_FIXTURE(Missed, "a friend's question stays unread if one invites them to a server") {
  const json::Value people = json::list({to_string(server.person("ana").id)});
  const json::Value opened =
      server.ask("finn", "POST", "/users/@me/channels", json::object({{"recipients", people}})).body;
  const auto conversation = *discord::model::id_from(opened["id"]);
  server.ask("finn", "POST", "/channels/" + to_string(conversation) + "/messages",
             json::object({{"content", "When do we meet?"}}));
  server.settle();
  app::invite_user(ana.app, KITCHEN, server.person("finn").id);
  pass(3s);
  CHECK(server.channel(conversation).messages.size() == 2);
  CHECK(store::mention_count(ana.app.store(), conversation) == 1);
  CHECK(server.person("ana").mentions[conversation] == 1);
}

TEST_CASE_FIXTURE(Missed, "what stays unread below a late message of one's own is read once its channel shows again") {
  using discord::testing::Fate;
  pass(3s);
  std::string_view late = "/messages";
  server.weather = [&](const discord::testing::Seen& one) {
    return one.path.ends_with(late) ? Fate::LateRequest : Fate::Fine;
  };
  app::send_message(ana.app, GENERAL, "yes");
  app::go_to_channel(ana.app, RECIPES);
  touch();
  write("is there soup?");
  late = "/ack";
  server.release();
  pass(1s);
  CHECK(server.channel(GENERAL).messages.back()["content"].text() == "yes");
  CHECK(is_unread());
  ana.screen.event(toolkit::event::WindowFocus{false});
  app::go_to_channel(ana.app, GENERAL);
  server.weather = {};
  server.release();
  pass(3s);
  ana.screen.event(toolkit::event::WindowFocus{true});
  touch();
  CHECK_FALSE(is_unread());
}

TEST_CASE_FIXTURE(Missed, "a message of one's own is no news, though the record of its channel names it first") {
  app::go_to_channel(ana.app, RECIPES);
  pass(3s);
  server.weather = [](const discord::testing::Seen&) { return discord::testing::Fate::LateAnswer; };
  const auto nonce = to_string(app::make_nonce());
  discord::testing::Channel& general = server.channel(GENERAL);
  const auto message = keep_message(server.world, general, server.person("ana"), json::object({{"nonce", nonce}}));
  app::post(ana.app, {.channel_id = GENERAL, .content = "soup", .nonce = nonce});
  server.world.tell_channel(general, "CHANNEL_UPDATE", general.record);
  server.world.tell_channel(general, "MESSAGE_CREATE", message);
  server.settle();
  CHECK_FALSE(is_unread());
}
