#include <doctest/doctest.h>

#include "app/account/session.h"
#include "app/awaited_channels.h"
#include "app/dispatches/messages.h"
#include "app/messages/history.h"
#include "app/messages/read_marks.h"
#include "app/messages/send_message.h"
#include "app/navigation.h"
#include "base/json/reader.h"
#include "discord/model/flags.h"
#include "discord/testing/edits.h"
#include "discord/testing/posts.h"
#include "store/channels.h"
#include "store/notification_settings.h"
#include "store/read_states.h"
#include "testing/convergence/lost_line.h"

using namespace discord::testing;
using namespace std::chrono_literals;

TEST_CASE_FIXTURE(testing::LostLine,
                  "what the user marks unread on another device stays so while its channel shows here") {
  const auto post = [&] {
    const json::Value text = json::object({{"content", "soup"}});
    return post_message(server.world, server.channel(GENERAL), server.person("ben"), text)["id"];
  };
  const json::Value first = post(), second = post();
  app::open_channel(ana.app, GENERAL);
  pass(5s);
  const auto is_unread = [&] { return store::has_unread_messages(ana.app.store(), GENERAL); };
  CHECK_FALSE(is_unread());

  const auto read_elsewhere = [&](const json::Value& message, bool by_hand) {
    const std::string path = "/channels/111/messages/" + std::string(message.text()) + "/ack";
    server.ask("ana", "POST", path, json::object({{"manual", by_hand}}));
    pass(5s);
  };
  SUBCASE("while both are connected") {
    read_elsewhere(first, true);
  }
  SUBCASE("though mentions alone make it unread") {
    const uint64_t flags = discord::model::guild_settings_flag::UNREAD_BY_MENTIONS;
    store::change_guild_notifications(ana.app.store(), KITCHEN, {.flags = flags}, store::AsOf::mine());
    read_elsewhere(first, true);
  }
  SUBCASE("behind another program, also once one turns to it") {
    ana.screen.event(toolkit::event::WindowFocus{false});
    read_elsewhere(first, true);
    ana.screen.event(toolkit::event::WindowFocus{true});
    pass(5s);
  }
  SUBCASE("while this one's session is lost") {
    server.gateway.forget();
    be_cut_off(2);
    read_elsewhere(first, true);
    pass(30s);
    CHECK(ana.app.state<app::Session>().connection == app::Connection::Connected);
  }
  CHECK(is_unread());
  read_elsewhere(second, false);
  CHECK_FALSE(is_unread());
}

TEST_CASE_FIXTURE(testing::LostLine, "what the gateway tells before it hears of my mark takes nothing back") {
  const auto post = [&] {
    const json::Value text = json::object({{"content", "leek"}});
    return post_message(server.world, server.channel(RECIPES), server.person("ben"), text)["id"];
  };
  const auto read_elsewhere = [&](const json::Value& message) {
    server.ask("ana", "POST", "/channels/112/messages/" + std::string(message.text()) + "/ack", json::object({}));
    server.settle();
  };
  const json::Value first = post();
  post();
  pass(1s);
  const auto is_unread = [&] { return store::channel_unread(ana.app.store(), RECIPES); };
  CHECK(is_unread());
  server.weather = [](const Seen& request) { return request.path.contains("/ack") ? Fate::LateRequest : Fate::Fine; };
  app::mark_channel_read(ana.app, RECIPES);
  server.settle();
  read_elsewhere(first);
  CHECK_FALSE(is_unread());
  SUBCASE("nor after a message of one's own") {
    app::send_message(ana.app, RECIPES, "soup");
    server.settle();
    read_elsewhere(first);
    CHECK_FALSE(is_unread());
    return;
  }
  SUBCASE("but what another device has read on from there counts") {
    const json::Value next = post();
    server.settle();
    CHECK(is_unread());
    read_elsewhere(next);
    CHECK_FALSE(is_unread());
    return;
  }
  server.weather = {};
  server.release();
  pass(30s);
  CHECK_FALSE(is_unread());
  read_elsewhere(first);
  CHECK(is_unread());
}

TEST_CASE_FIXTURE(testing::LostLine, "the bar counts what was missed, and not what its user reads as it comes") {
  const auto post = [&] {
    post_message(server.world, server.channel(GENERAL), server.person("ben"), json::object({{"content", "soup"}}));
    pass(3s);
  };
  const auto look = [&](bool is_here) {
    ana.screen.event(toolkit::event::WindowFocus{is_here});
    pass(3s);
  };
  const auto bar = [&](std::string_view count) { return ana.shows(std::string(count) + " since "); };
  app::open_channel(ana.app, GENERAL);
  pass(5s);
  app::mark_channel_read(ana.app, GENERAL);
  post();
  CHECK_FALSE(ana.app.state<app::UnreadMarker>().shown);
  look(false);
  post();
  post();
  CHECK(bar("2 new messages"));
  look(true);
  post();
  CHECK(bar("2 new messages"));
  look(false);
  CHECK(bar("2 new messages"));
  post();
  CHECK(bar("1 new message"));
}

namespace {

struct Mentioned : testing::LostLine {
  std::string mention() {
    const json::Value text = json::object({{"content", "<@" + to_string(server.person("ana").id) + "> leek"}});
    return std::string(post_message(server.world, server.channel(RECIPES), server.person("ben"), text)["id"].text());
  }
  uint32_t remove(const std::string& message) {
    server.ask("ben", "DELETE", "/channels/112/messages/" + message);
    return count();
  }
  uint32_t count() {
    pass(3s);
    return store::mention_count(ana.app.store(), RECIPES);
  }
};

}

TEST_CASE_FIXTURE(Mentioned, "a mention that is deleted leaves the badge, also in the next session") {
  const std::string first = mention(), second = mention(), third = mention();
  pass(1s);
  CHECK(remove(first) == 2);
  server.gateway.forget();
  server.gateway.drop({});
  pass(10s);
  CHECK(count() == 2);
  CHECK(remove(second) == 1);
  CHECK(remove(third) == 0);
}

TEST_CASE_FIXTURE(Mentioned, "a mention that came while nobody heard it leaves the badge when it is deleted") {
  pass(1s);
  server.gateway.forget();
  const std::string first = mention(), second = mention(), third = mention();
  pass(30s);
  mention();
  CHECK(count() == 4);
  server.fault("/channels/112/messages", {.status = 503, .method = "GET", .times = 1});
  server.ask("ben", "DELETE", "/channels/112/messages/" + first);
  pass(1s);
  app::open_channel(ana.app, Snowflake{211});  // while its list is waited for
  CHECK(count() == 3);
  CHECK(errors() == 0);
  server.gateway.hold(true);
  remove(second);
  remove(third);
  server.gateway.hold(false);
  CHECK(count() == 1);
}

TEST_CASE_FIXTURE(Mentioned, "a mention that is deleted leaves the badge, though another one is edited meanwhile") {
  pass(1s);
  server.gateway.forget();
  const std::string first = mention(), second = mention();
  pass(30s);
  const std::string messages = "/channels/112/messages";
  server.weather = [&](const Seen& one) { return one.path.starts_with(messages) ? Fate::LateAnswer : Fate::Fine; };
  server.ask("ben", "DELETE", messages + "/" + first);
  pass(1s);
  server.ask("ben", "PATCH", messages + "/" + second, json::object({{"content", "leek"}}));
  pass(1s);
  server.weather = {};
  server.release();
  CHECK(count() == 1);
}

TEST_CASE_FIXTURE(Mentioned,
                  "a mention from while the session was lost has its badge, though an older mark is under way") {
  mention();
  server.weather = [](const Seen& one) { return one.path.ends_with("/ack") ? Fate::LateAnswer : Fate::Fine; };
  app::open_channel(ana.app, RECIPES);
  ana.key(toolkit::Key::ArrowRight);
  pass(3s);
  app::open_channel(ana.app, GENERAL);
  REQUIRE(count() == 0);
  server.gateway.forget();
  server.gateway.drop({});
  mention();
  pass(30s);
  CHECK(count() == 1);
  server.weather = {};
  server.release();
  pass(60s);
  CHECK(count() == 1);
}

TEST_CASE_FIXTURE(testing::LostLine, "a channel that was hidden isn't asked for its list any more") {
  const testing::SignedIn ben{server, "ben"};
  const std::string messages = "/channels/112/messages";
  server.gateway.forget();
  const json::Value text = json::object({{"content", "<@" + to_string(server.person("ben").id) + "> leek"}});
  for (int i = 0; i < 2; ++i) post_message(server.world, server.channel(RECIPES), server.person("ana"), text);
  pass(30s);
  server.fault(messages, {.status = 503, .method = "GET", .times = 1});
  const json::Value newest = server.channel(RECIPES).messages.back()["id"];
  server.ask("ana", "DELETE", messages + "/" + std::string(newest.text()));
  pass(1s, 100ms);
  const auto hidden = json::object({{"id", KITCHEN}, {"type", 0}, {"allow", "0"}, {"deny", "1024"}});
  change_channel(server.world, server.channel(RECIPES),
                 json::object({{"permission_overwrites", json::list({hidden})}}));
  pass(5s);
  const size_t before = server.seen(messages).size();
  pass(120s);
  CHECK(server.seen(messages).size() == before);
}

TEST_CASE_FIXTURE(testing::LostLine, "what was deleted in a closed conversation isn't counted when that comes back") {
  const json::Value people = json::list({to_string(server.person("ana").id)});
  server.gateway.forget();
  const json::Value opened =
      server.ask("ben", "POST", "/users/@me/channels", json::object({{"recipients", people}})).body;
  const std::string messages = "/channels/" + std::string(opened["id"].text()) + "/messages";
  const json::Value soup = json::object({{"content", "soup"}});
  const json::Value first = server.ask("ben", "POST", messages, soup).body;
  pass(30s);
  const Snowflake conversation = *discord::model::id_from(opened["id"]);
  REQUIRE(store::mention_count(ana.app.store(), conversation) == 1);
  app::close_conversation(ana.app, conversation);
  pass(3s);
  server.ask("ben", "DELETE", messages + "/" + std::string(first["id"].text()));
  pass(3s);
  server.ask("ben", "POST", messages, soup);
  pass(3s);
  CHECK(store::mention_count(ana.app.store(), conversation) == 1);
}

TEST_CASE_FIXTURE(testing::LostLine,
                  "badges that wait for more lists than are kept don't ask for them without a pause") {
  const json::Value shelf = json::object({{"name", "shelf"}, {"type", 0}});
  const json::Value text = json::object({{"content", "<@" + to_string(server.person("ana").id) + "> leek"}});
  std::vector<std::string> mentions;
  server.gateway.forget();
  for (int i = 0; i < 50; ++i) {
    const json::Value channel = server.ask("ana", "POST", "/guilds/100/channels", shelf).body;
    const std::string messages = "/channels/" + std::string(channel["id"].text()) + "/messages";
    mentions.push_back(messages + "/" + std::string(server.ask("ben", "POST", messages, text).body["id"].text()));
  }
  pass(30s);
  server.fault("/channels/", {.status = 503, .method = "GET", .times = 10'000});
  for (const std::string& mention : mentions) server.ask("ben", "DELETE", mention);
  pass(60s);
  CHECK(server.seen("/channels/").size() < 500);
}

TEST_CASE_FIXTURE(testing::LostLine,
                  "my answer is the last message I read, though the mark of an earlier one is late") {
  const json::Value people = json::list({to_string(server.person("cleo").id)});
  const json::Value opened =
      server.ask("ana", "POST", "/users/@me/channels", json::object({{"recipients", people}})).body;
  const Snowflake conversation = *discord::model::id_from(opened["id"]);
  app::open_channel(ana.app, conversation);
  pass(5s);
  server.weather = [](const auto& seen) { return seen.method == "POST" ? Fate::LateRequest : Fate::Fine; };
  app::send_message(ana.app, conversation, "Bye!");
  server.settle();
  server.ask("cleo", "POST", "/channels/" + to_string(conversation) + "/messages", json::object({{"content", "Bye"}}));
  pass(1s);
  app::open_channel(ana.app, GENERAL);
  REQUIRE(server.held_back() == 2);
  bool is_closed = false;
  SUBCASE("") {}
  SUBCASE("nor does it bring back a conversation that I closed") {
    is_closed = true;
    app::close_conversation(ana.app, conversation);
  }
  server.weather = {};
  server.release();
  pass(30s);
  CHECK_FALSE(store::channel_unread(ana.app.store(), conversation));
  CHECK(bool(store::direct_message_with(ana.app.store(), server.person("cleo").id)) != is_closed);
}

TEST_CASE_FIXTURE(testing::LostLine,
                  "a question that crosses my message is unread until I look, if I look at another program") {
  const json::Value people = json::list({to_string(server.person("cleo").id)});
  const json::Value opened =
      server.ask("ana", "POST", "/users/@me/channels", json::object({{"recipients", people}})).body;
  const Snowflake place = *discord::model::id_from(opened["id"]);
  const auto hear = [&](const char* text) {
    server.ask("cleo", "POST", "/channels/" + to_string(place) + "/messages", json::object({{"content", text}}));
    pass(1s);
  };
  app::open_channel(ana.app, place);
  pass(5s);
  server.weather = [](const auto& seen) { return seen.method == "POST" ? Fate::LateRequest : Fate::Fine; };
  SUBCASE("") {}
  SUBCASE("also if the mark of an earlier message is later than mine") {
    hear("Hi");
  }
  app::send_message(ana.app, place, "Bye");
  pass(100ms, 100ms);
  ana.screen.event(toolkit::event::WindowFocus{false});
  hear("Can you call me?");
  server.weather = {};
  while (server.held_back()) {
    server.release(server.held_back() - 1);
    server.settle();
  }
  pass(30s);
  CHECK(server.channel(place).messages.back()["content"].text() == "Bye");
  CHECK(store::mention_count(ana.app.store(), place) == 1);
  CHECK(server.person("ana").mentions[place] == 1);
  ana.screen.event(toolkit::event::WindowFocus{true});
  ana.key(toolkit::Key::ArrowRight);
  pass(5s);
  CHECK(server.person("ana").mentions[place] == 0);
}

TEST_CASE_FIXTURE(testing::LostLine, "whoever writes in a channel that was marked unread reads there again") {
  const auto post = [&] {
    const json::Value text = json::object({{"content", "leek"}});
    return post_message(server.world, server.channel(RECIPES), server.person("ben"), text)["id"];
  };
  app::open_channel(ana.app, RECIPES);
  const json::Value message = post();
  pass(3s);
  SUBCASE("here") {
    app::mark_unread_from(ana.app, RECIPES, *discord::model::id_from(message));
  }
  SUBCASE("on another device") {
    server.ask("ana", "POST", "/channels/112/messages/112/ack", json::object({{"manual", true}}));
  }
  SUBCASE("though what they write doesn't arrive") {
    app::mark_unread_from(ana.app, RECIPES, *discord::model::id_from(message));
    server.weather = [](const Seen& one) {
      return one.method == "POST" && one.path.ends_with("/messages") ? Fate::LostRequest : Fate::Fine;
    };
  }
  pass(3s);
  REQUIRE(store::channel_unread(ana.app.store(), RECIPES));
  app::send_message(ana.app, RECIPES, "soup");
  pass(3s);
  CHECK(server.person("ana").last_read[RECIPES] >= id_of(message));
  post();
  pass(3s);
  CHECK_FALSE(store::channel_unread(ana.app.store(), RECIPES));
}

TEST_CASE_FIXTURE(testing::LostLine,
                  "whoever writes while the gateway is away doesn't undo what another device reads") {
  const auto post = [&] {
    const json::Value text = json::object({{"content", "leek"}});
    return post_message(server.world, server.channel(RECIPES), server.person("ben"), text)["id"];
  };
  app::open_channel(ana.app, RECIPES);
  pass(3s);
  ana.screen.event(toolkit::event::WindowFocus{false});
  post();
  pass(1s);
  be_cut_off(9);
  pass(1s);
  const json::Value newest = post();
  server.ask("ana", "POST", "/channels/112/messages/" + std::string(newest.text()) + "/ack", json::object({}));
  server.weather = [](const Seen& one) {
    return one.method == "POST" && one.path.ends_with("/messages") ? Fate::LostRequest : Fate::Fine;
  };
  app::send_message(ana.app, RECIPES, "soup");
  pass(2s);
  CHECK(server.person("ana").last_read[RECIPES] >= id_of(newest));
}

TEST_CASE_FIXTURE(testing::LostLine, "what is written while the gateway is away stays read once it is back") {
  const json::Value text = json::object({{"content", "leek"}});
  app::open_channel(ana.app, RECIPES);
  pass(3s);
  ana.screen.event(toolkit::event::WindowFocus{false});
  post_message(server.world, server.channel(RECIPES), server.person("ben"), text);
  pass(1s);
  be_cut_off(9);
  pass(1s);
  app::send_message(ana.app, RECIPES, "soup");
  pass(120s);
  CHECK(server.person("ana").last_read[RECIPES] == id_of(server.channel(RECIPES).record["last_message_id"]));
  CHECK_FALSE(store::channel_unread(ana.app.store(), RECIPES));
}

TEST_CASE_FIXTURE(testing::LostLine, "the bar of new messages leads to the first of them") {
  const auto keep = [&](const std::string& text) {
    return keep_message(server.world, server.channel(RECIPES), server.person("ben"),
                        json::object({{"content", text}}))["id"];
  };
  SUBCASE("though what was read last has been deleted") {
    const json::Value read = keep("read");
    server.ask("ana", "POST", "/channels/112/messages/" + std::string(read.text()) + "/ack", json::object({}));
    remove_messages(server.world, server.channel(RECIPES), [&](const json::Value& one) { return one["id"] == read; });
  }
  SUBCASE("though nothing was read there") {
    remove_messages(server.world, server.channel(RECIPES), [](const json::Value&) { return true; });
  }
  for (int i = 1; i <= 260; ++i) keep("step " + std::to_string(i) + ".");
  post_message(server.world, server.channel(RECIPES), server.person("ben"), json::object({{"content", "done"}}));
  app::open_channel(ana.app, RECIPES);
  pass(10s);
  REQUIRE(ana.app.state<app::UnreadMarker>().shown);
  app::jump_to_unread(ana.app);
  pass(60s);
  CHECK(ana.shows("step 1."));
}

TEST_CASE_FIXTURE(testing::LostLine, "the bar leads to the first new message and its line, whatever comes meanwhile") {
  const auto post = [&](const std::string& text) {
    post_message(server.world, server.channel(RECIPES), server.person("ben"), json::object({{"content", text}}));
  };
  for (int i = 1; i <= 40; ++i) post("step " + std::to_string(i) + ".");
  app::open_channel(ana.app, RECIPES);
  pass(3s);
  const auto& marker = ana.app.state<app::UnreadMarker>();
  const auto read_to = marker.read_to;
  REQUIRE(marker.shown);
  app::jump_to_unread(ana.app);
  pass(1s);
  post("done");
  pass(1s);
  CHECK(ana.shows("step 1."));
  CHECK(marker.read_to == read_to);
  CHECK_FALSE(marker.shown);
}

TEST_CASE_FIXTURE(testing::LostLine, "whoever reads along isn't told of new messages, however high they turn out") {
  for (int i = 0; i < 40; ++i)
    post_message(server.world, server.channel(GENERAL), server.person("ben"), json::object({{"content", "soup"}}));
  app::mark_channel_read(ana.app, GENERAL);
  pass(3s);
  REQUIRE_FALSE(ana.app.state<app::UnreadMarker>().shown);
  const auto hear = [this](app::App& app) {
    const json::Value text = json::object({{"content", "# a goal\n# a goal\n# a goal"}});
    const json::Value told = keep_message(server.world, server.channel(GENERAL), server.person("ben"), text);
    json::Reader reader = json::lenient(told);
    app::message_created(app, reader);
  };
  hear(ana.app);
  ana.app.later(hear);  // while the first one is measured
  for (int i = 0; i < 3; ++i) ana.frame();
  CHECK_FALSE(ana.app.state<app::UnreadMarker>().shown);
}

TEST_CASE_FIXTURE(testing::LostLine, "a new post makes its forum unread, and is read there") {
  const auto post = [&] {
    return add_post(server.world, server.channel(QUESTIONS), server.person("ben"), json::object({{"name", "Soup?"}}),
                    json::object({{"content", "soup"}}))
        .id;
  };
  app::mark_channel_read(ana.app, QUESTIONS);
  server.settle();
  CHECK_FALSE(store::channel_unread(ana.app.store(), QUESTIONS));
  const Snowflake newest = post();
  server.settle();
  CHECK(store::channel_unread(ana.app.store(), QUESTIONS));
  app::open_channel(ana.app, QUESTIONS);
  pass(3s);
  CHECK(server.person("ana").last_read[QUESTIONS] == newest);
}

TEST_CASE_FIXTURE(testing::LostLine, "a muted conversation and an ignored person count for no badge") {
  const json::Value ben = server.person("ben").id;
  const auto opened =
      server.ask("ana", "POST", "/users/@me/channels", json::object({{"recipients", json::list({ben})}}));
  const Snowflake talk = id_of(opened.body["id"]);
  uint32_t counted = 0;
  SUBCASE("as it comes") {
    counted = 1;
  }
  SUBCASE("muted") {
    const json::Value muted = json::object({{to_string(talk), json::object({{"muted", true}})}});
    server.ask("ana", "PATCH", "/users/@me/guilds/@me/settings", json::object({{"channel_overrides", muted}}));
  }
  SUBCASE("ignored") {
    server.ask("ana", "PUT", "/users/@me/relationships/" + to_string(id_of(ben)) + "/ignore");
  }
  server.settle();
  post_message(server.world, server.channel(talk), server.person("ben"), json::object({{"content", "soup"}}));
  server.settle();
  CHECK(store::unread_mention_count(ana.app.store()) == counted);
  CHECK(server.person("ana").mentions[talk] == counted);
}

TEST_CASE_FIXTURE(Mentioned, "the end of one's own poll reads nothing") {
  mention();
  post_message(server.world, server.channel(RECIPES), server.person("ana"), json::object({{"type", 46}}));
  CHECK(count() == 1);
  CHECK(store::channel_unread(ana.app.store(), RECIPES));
}

TEST_CASE_FIXTURE(testing::LostLine, "what is muted, not chosen or told by mentions alone leaves its server read") {
  using namespace discord::model;
  const auto choose = [&](store::GuildNotifications server_wide, store::ChannelNotifications of_channel) {
    store::change_guild_notifications(ana.app.store(), KITCHEN, server_wide, store::AsOf::mine());
    store::change_channel_notifications(ana.app.store(), KITCHEN, RECIPES, of_channel, store::AsOf::mine());
  };
  bool is_unread = false;
  SUBCASE("as it comes") {
    is_unread = true;
  }
  SUBCASE("muted") {
    choose({}, {.muted = true});
  }
  SUBCASE("not chosen") {
    choose({.flags = guild_settings_flag::ONLY_OPTED_IN}, {});
  }
  SUBCASE("chosen") {
    choose({.flags = guild_settings_flag::ONLY_OPTED_IN}, {.flags = channel_settings_flag::OPTED_IN});
    is_unread = true;
  }
  SUBCASE("by mentions alone") {
    choose({.flags = guild_settings_flag::UNREAD_BY_MENTIONS}, {});
  }
  SUBCASE("by mentions alone, but for this channel") {
    choose({.flags = guild_settings_flag::UNREAD_BY_MENTIONS}, {.flags = channel_settings_flag::UNREAD_BY_ALL});
    is_unread = true;
  }
  for (const auto& [id, channel] : ana.app.store()->channels) store::mark_channel_read(ana.app.store(), id);
  post_message(server.world, server.channel(RECIPES), server.person("ben"), json::object({{"content", "soup"}}));
  server.settle();
  CHECK(store::guild_has_unread(ana.app.store(), KITCHEN) == is_unread);
}
