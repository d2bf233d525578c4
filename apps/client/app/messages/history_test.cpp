#include <map>

#include <doctest/doctest.h>
#include <fmt/format.h>

#include "app/messages/chat_orders.h"
#include "app/messages/drafts.h"
#include "app/messages/history.h"
#include "app/messages/message_actions.h"
#include "app/messages/outbox.h"
#include "app/messages/read_marks.h"
#include "app/messages/send_message.h"
#include "app/navigation.h"
#include "discord/testing/edits.h"
#include "store/messages.h"
#include "store/read_states.h"
#include "testing/convergence/long_talk.h"
#include "ui/compose_tools/poll_dialog.h"

using namespace discord::testing;
using namespace std::chrono_literals;

namespace {

using testing::LongTalk;

constexpr int ADDRESS = 300;

// Each line's place on the screen.
std::map<std::string, float> lines_in_sight(testing::SignedIn& ana) {
  std::map<std::string, float> lines;
  for (const auto& text : ana.screen.texts())
    if (text.text.starts_with("line ") && text.rect.min.y > 100 && text.rect.max.y < 700)
      lines.emplace(text.text, text.rect.min.y);
  return lines;
}

void post_poll(testing::SignedIn& ana) {
  ui::compose_tools::open_poll_dialog(ana.app, GENERAL);
  ana.settle();
  ana.type("Soup?");
  ana.click("Type your answer");
  ana.type("Yes");
  ana.click("Post");
}

}

TEST_CASE_FIXTURE(LongTalk, "a jump leads to a message of weeks ago, and one reads on from there both ways") {
  jump_to(ADDRESS);
  CHECK(ana.shows("line 300."));
  CHECK(reads_on_to(ADDRESS - 70, 300));
  CHECK(reads_on_to(ADDRESS + 170, -300));
  // Nothing was left out.
  const auto& messages = list().messages;
  const auto from = std::ranges::find(messages, said[ADDRESS - 70], &store::Message::id);
  REQUIRE(messages.end() - from > 240);
  for (int i = 0; i < 240; ++i) CHECK(from[i].id == said[size_t(ADDRESS - 70 + i)]);
}

TEST_CASE_FIXTURE(LongTalk, "a reader sees where messages are missing that are still being loaded") {
  server.weather = [](const Seen& seen) { return seen.path.contains("after=") ? Fate::LateAnswer : Fate::Fine; };
  SUBCASE("after one jump") {}
  SUBCASE("after a second one, a little further up") {
    jump_to(ADDRESS + 80);
  }
  SUBCASE("after a lost session, further up than the end") {
    look_around();
    ana.screen.wheel({0, 900});
    look_around();
    lose_session([] {});
  }
  jump_to(ADDRESS);
  int last = ADDRESS;
  while (store::message(ana.app.store(), GENERAL, said[size_t(last) + 1])) ++last;
  REQUIRE(reads_on_to(last, -100));
  ana.screen.wheel({0, -300});
  ana.settle();
  CHECK_FALSE(ana.shows("line 1"));                // which would be of today
  CHECK(list().messages.back().id == said[LAST]);  // a gap only shows before other messages
}

TEST_CASE_FIXTURE(LongTalk, "a reader who scrolls past hundreds of missing messages reads on where they are") {
  jump_to(ADDRESS);
  look_around();
  drag_scroll_bar(0.9f);
  look_around();
  const auto& messages = list().messages;
  CHECK(messages.front().id > said[ADDRESS]);
  const auto from = std::ranges::find(said, messages.front().id);
  REQUIRE(size_t(said.end() - from) >= messages.size());
  CHECK(std::ranges::equal(messages, std::span(from, messages.size()), {}, &store::Message::id));
}

TEST_CASE_FIXTURE(LongTalk, "one jump after the other leads to its message at once") {
  for (const int line : {300, 700, 100, 1190, 500, 1000, 600}) {
    jump_to(line);
    CHECK(ana.shows(fmt::format("line {}.", line)));
  }
  // While the first is on its way.
  server.weather = [](const Seen& seen) { return seen.path.contains("around=") ? Fate::LateAnswer : Fate::Fine; };
  jump_to(50);
  jump_to(900);
  server.weather = {};
  server.release();
  pass(2s);
  CHECK(ana.shows("line 900."));
}

TEST_CASE_FIXTURE(LongTalk, "the bar of new messages leads to the first of a thousand") {
  SUBCASE("from the end") {}
  SUBCASE("from further up, though the last one that was read is gone") {
    server.ask("ben", "DELETE", "/channels/111/messages/" + to_string(said[99]));
    jump_to(30);
  }
  app::mark_unread_from(ana.app, GENERAL, said[100]);
  ana.app.later(app::jump_to_unread);
  CHECK(ana.shows("line 100."));
}

TEST_CASE("the bar of new messages leads to the first one of a conversation that was never read") {
  testing::Server server;
  const json::Value recipients = json::list({to_string(server.person("ana").id)});
  const auto made = server.ask("ben", "POST", "/users/@me/channels", json::object({{"recipients", recipients}}));
  const Snowflake conversation = id_of(made.body["id"]);
  for (int i = 0; i < 200; ++i)
    post_message(server.world, server.channel(conversation), server.person("ben"),
                 json::object({{"content", fmt::format("line {}.", i)}}));
  testing::SignedIn ana{server, "ana"};
  ana.app.later([=](app::App& app) { app::open_view(app, {}, conversation); });
  ana.settle();
  ana.app.later(app::jump_to_unread);
  CHECK(ana.shows("line 0."));
  const auto asked = server.seen("/channels/" + to_string(conversation) + "/messages");
  CHECK(std::ranges::none_of(asked, [](const Seen& seen) { return seen.path.ends_with("around=0"); }));
}

// From all but ana.
void hide_history(testing::Server& server) {
  const json::Value hidden = json::object({{"id", to_string(KITCHEN)}, {"type", 0}, {"allow", "0"}, {"deny", "65536"}});
  server.ask("ana", "PATCH", "/channels/111", json::object({{"permission_overwrites", json::list({hidden})}}));
}

TEST_CASE("the bar of new messages leads to the first one that its user may read") {
  testing::Server server;
  hide_history(server);
  testing::SignedIn ben{server, "ben"};
  ben.app.later([](app::App& app) { app::open_channel(app, GENERAL); });
  server.settle();
  for (int i = 0; i < 60; ++i)
    post_message(server.world, server.channel(GENERAL), server.person("ana"),
                 json::object({{"content", fmt::format("line {}.", i)}}));
  server.settle();
  const auto& messages = store::history(ben.app.store(), GENERAL)->messages;
  REQUIRE(messages.size() == 60);
  app::mark_unread_from(ben.app, GENERAL, messages[0].id);
  CHECK(ben.shows("60 new messages"));
  ben.app.later(app::jump_to_unread);
  CHECK(ben.shows("line 0."));
  CHECK_FALSE(ben.shows("Couldn't find that message"));
}

TEST_CASE_FIXTURE(LongTalk, "after a jump far back, what came since is unread until it shows") {
  const auto is_unread = [&] { return store::has_unread_messages(ana.app.store(), GENERAL); };
  look_around();
  REQUIRE_FALSE(is_unread());
  jump_to(ADDRESS);
  look_around();
  say("news.");
  look_around();
  CHECK(is_unread());
  CHECK_FALSE(ana.shows("news."));
  SUBCASE("they come to the end") {
    drag_scroll_bar(1);
  }
  SUBCASE("they write something") {
    ana.type("thanks");
    ana.key(toolkit::Key::Enter);
  }
  pass(10s);
  CHECK(ana.shows("news."));
  CHECK(ana.shows("line 1200."));
  CHECK_FALSE(is_unread());
  CHECK(list().is_live());
}

TEST_CASE_FIXTURE(LongTalk, "what a reader far back hasn't seen stays unread though the newest messages are deleted") {
  server.weather = [](const Seen& seen) { return seen.path.contains("after=") ? Fate::LateAnswer : Fate::Fine; };
  app::mark_unread_from(ana.app, GENERAL, said[ADDRESS]);
  jump_to(ADDRESS);
  look_around();
  for (int line = LAST - 60; line <= LAST; ++line)
    server.ask("ben", "DELETE", "/channels/111/messages/" + to_string(said[size_t(line)]));
  ana.screen.move({700, 400});
  for (int i = 0; i < 100; ++i) {
    ana.screen.wheel({0, -100});
    pass(100ms, 100ms);
  }
  CHECK(store::has_unread_messages(ana.app.store(), GENERAL));
  CHECK(list().has_gap());
}

TEST_CASE_FIXTURE(LongTalk, "what is new at the end is read there while a jump waits for a page that fails") {
  look_around();
  server.weather = [](const Seen& seen) { return seen.path.contains("around=") ? Fate::LostRequest : Fate::Fine; };
  jump_to(ADDRESS);
  pass(60s);
  say("news.");
  look_around();
  CHECK(ana.shows("news."));
  CHECK_FALSE(store::has_unread_messages(ana.app.store(), GENERAL));
}

TEST_CASE_FIXTURE(LongTalk, "a message behind a gap is marked as unread without those that are missing") {
  jump_to(ADDRESS);
  look_around();
  const Snowflake last = list().place_end;
  app::mark_unread_from(ana.app, GENERAL, std::ranges::upper_bound(list().messages, last, {}, &store::Message::id)->id);
  server.settle();
  const auto asked = server.seen("/channels/111/messages");
  CHECK(std::ranges::none_of(asked, [&](const Seen& seen) { return seen.path.contains(to_string(last) + "/ack"); }));
}

TEST_CASE_FIXTURE(LongTalk, "the wheel leads to the end though messages before it can't be loaded") {
  server.weather = [](const Seen& seen) { return seen.path.contains("/messages") ? Fate::LostRequest : Fate::Fine; };
  lose_session([] {});
  for (int i = 0; i < 60; ++i) say(fmt::format("news {}.", i));
  look_around();
  for (const float by : {300.f, 3000.f}) {
    REQUIRE(ana.shows("news 59."));
    ana.screen.wheel({0, by});
    look_around();
    REQUIRE_FALSE(ana.shows("news 59."));
    ana.screen.wheel({0, -by});
    look_around();
  }
  CHECK(ana.shows("news 59."));
  CHECK_FALSE(list().is_scrolled_up());
}

TEST_CASE_FIXTURE(LongTalk, "the bar of new messages leads into a gap") {
  jump_to(ADDRESS);
  look_around();
  const auto first = std::ranges::upper_bound(said, list().place_end);
  server.ask("ana", "POST", "/channels/111/messages/" + to_string(first[-1]) + "/ack",
             json::object({{"manual", true}, {"mention_count", 0}}));
  server.settle();
  REQUIRE(app::open_channel_read_to(ana.app) == first[-1]);
  app::show_unread_marker(ana.app, GENERAL);
  ana.app.later(app::jump_to_unread);
  CHECK(ana.shows(fmt::format("line {}.", first - said.begin())));
}

TEST_CASE_FIXTURE(LongTalk, "a reader who scrolls quickly waits at a gap, and misses no message behind it") {
  server.weather = [](const Seen& seen) { return seen.path.contains("after=") ? Fate::LateAnswer : Fate::Fine; };
  jump_to(ADDRESS);
  look_around();
  const Snowflake last = list().place_end;
  ana.screen.move({700, 400});
  SUBCASE("with the wheel") {
    for (int i = 0; i < 240; ++i) {
      ana.screen.wheel({0, -100});
      pass(16ms, 16ms);
    }
  }
  SUBCASE("with Page Down") {
    for (int i = 0; i < 40; ++i) {
      ana.key(toolkit::Key::PageDown);
      ana.frame();
    }
  }
  CHECK(list().place_end == last);
  server.weather = {};
  server.release();
  pass(2s);
  const auto next = std::ranges::upper_bound(said, last);
  CHECK(ana.shows(fmt::format("line {}.", next - said.begin())));
}

TEST_CASE_FIXTURE(LongTalk, "a jump far back outlasts lost pages and a lost session") {
  int lost = 0;
  SUBCASE("the page is lost") {
    server.weather = [&](const Seen& seen) {
      return seen.path.contains("around=") && lost++ < 2 ? Fate::LostRequest : Fate::Fine;
    };
    jump_to(ADDRESS);
    pass(60s);
  }
  SUBCASE("the page is lost with the connection, and its user reads far back already") {
    jump_to(900);
    look_around();
    server.weather = [&](const Seen& seen) {
      return seen.path.contains("around=") && lost++ < 1 ? Fate::LostRequest : Fate::Fine;
    };
    jump_to(ADDRESS);
    be_cut_off(1);
    pass(30s);
  }
  SUBCASE("the session is lost meanwhile") {
    server.weather = [](const Seen& seen) { return seen.path.contains("around=") ? Fate::LateAnswer : Fate::Fine; };
    jump_to(ADDRESS);
    lose_session([&] { say("news."); });
    server.weather = {};
    server.release();
    pass(10s);
  }
  SUBCASE("the session is lost while one reads there") {
    jump_to(ADDRESS);
    look_around();
    lose_session([&] { say("news."); });
  }
  CHECK(ana.shows("line 300."));
}

TEST_CASE_FIXTURE(LongTalk, "nothing moves in front of a reader while a lost session is made up for") {
  look_around();
  ana.screen.wheel({0, 900});
  look_around();
  const auto before = lines_in_sight(ana);
  REQUIRE(before.size() > 10);
  server.gateway.forget();
  be_cut_off(1);
  for (int i = 0; i < 100; ++i) say("news.");
  for (int i = 0; i < 200; ++i) {
    pass(50ms, 50ms);
    CHECK(lines_in_sight(ana) == before);
  }
  CHECK(list().messages.back().content == "news.");
}

TEST_CASE_FIXTURE(LongTalk, "nothing moves in front of a reader though a message above was deleted meanwhile") {
  jump_to(30);
  look_around();
  const auto before = lines_in_sight(ana);
  lose_session([&] { server.ask("ben", "DELETE", "/channels/111/messages/" + to_string(said[5])); });
  look_around();
  CHECK(lines_in_sight(ana) == before);
}

TEST_CASE_FIXTURE(LongTalk, "a reader who scrolls on before their place is loaded anew sees no lines vanish") {
  look_around();
  ana.screen.wheel({0, 1100});
  look_around();
  const size_t before = lines_in_sight(ana).size();
  server.weather = [](const Seen& seen) {
    return seen.path.contains("around=") || seen.path.contains("before=") ? Fate::LateAnswer : Fate::Fine;
  };
  lose_session([] {});
  for (int i = 0; i < 12; ++i) {
    ana.screen.wheel({0, -40});
    pass(200ms, 50ms);
    CHECK(lines_in_sight(ana).size() + 1 >= before);
  }
}

TEST_CASE_FIXTURE(LongTalk, "a user who leaves an edit far back for the end types into the message box") {
  ana.type("my words");
  ana.key(toolkit::Key::Enter);
  const Snowflake own = list().messages.back().id;
  lose_session([&] {
    for (int i = 0; i < 400; ++i) say("later.");
  });
  ana.app.later([=](app::App& app) { app::jump_to_message(app, GENERAL, own); });
  pass(5s);
  ana.app.later([=](app::App& app) { app::start_edit(app, GENERAL, own); });
  ana.settle();
  ana.type(" and more");
  drag_scroll_bar(1);
  look_around();
  ana.type("hello");
  CHECK(app::draft(ana.app, GENERAL).text == "hello");
  CHECK(app::draft(ana.app, GENERAL).edits.at(own).text == "my words and more");
}

TEST_CASE_FIXTURE(LongTalk, "half an edit isn't posted while its message is missing after a lost session") {
  ana.type("my words");
  ana.key(toolkit::Key::Enter);
  const Snowflake own = list().messages.back().id;
  ana.key(toolkit::Key::ArrowUp);
  ana.type(" and");
  server.weather = [](const Seen& seen) { return seen.path.contains("before=") ? Fate::LateAnswer : Fate::Fine; };
  lose_session([&] {
    for (int i = 0; i < 100; ++i) say("news.");
  });
  REQUIRE_FALSE(store::message(ana.app.store(), GENERAL, own));
  ana.screen.event(toolkit::event::WindowFocus{true});
  ana.type(" more");
  ana.key(toolkit::Key::Enter);
  CHECK(list().messages.back().content == "news.");
  CHECK(app::draft(ana.app, GENERAL).edits.at(own).text == "my words and");
}

TEST_CASE_FIXTURE(LongTalk, "a list is back where its user read, however far back, after another account") {
  jump_to(50);
  look_around();
  switch_to("ben");
  pass(5s);
  switch_to("ana");
  pass(20s);
  CHECK(ana.shows("line 50."));
}

TEST_CASE_FIXTURE(LongTalk, "a list is back where its user read, though they left it while a jump was on its way") {
  jump_to(700);
  look_around();
  server.weather = [](const Seen& seen) { return seen.path.contains("around=") ? Fate::LateAnswer : Fate::Fine; };
  jump_to(ADDRESS);
  ana.app.later([](app::App& app) { app::open_channel(app, RECIPES); });
  ana.settle();
  server.weather = {};
  server.release();
  pass(5s);
  ana.app.later([](app::App& app) { app::open_channel(app, GENERAL); });
  pass(10s);
  CHECK(ana.shows("line 700."));
}

TEST_CASE_FIXTURE(LongTalk, "a list is back where its user read, though the messages there were deleted meanwhile") {
  jump_to(ADDRESS);
  look_around();
  ana.app.later([](app::App& app) { app::open_channel(app, RECIPES); });
  pass(5s);
  for (int line = ADDRESS - 5; line < ADDRESS + 5; ++line)
    server.ask("ben", "DELETE", "/channels/111/messages/" + to_string(said[size_t(line)]));
  ana.app.later([](app::App& app) { app::open_channel(app, GENERAL); });
  pass(5s);
  CHECK(ana.shows("line 305."));
}

TEST_CASE_FIXTURE(LongTalk, "a list is back though its user had read an unsent message there that is gone") {
  server.fault("/channels/111/messages", {.status = 403, .code = 50013, .method = "POST", .times = 10});
  std::string poem;
  for (int i = 0; i < 40; ++i) poem += "verse\n";
  ana.app.later([&](app::App& app) { app::send_message(app, GENERAL, poem); });
  pass(5s);
  ana.screen.wheel({0, 100});
  look_around();
  const store::Message copy = list().messages.back();
  REQUIRE(copy.failed);
  ana.app.later([](app::App& app) { app::open_channel(app, RECIPES); });
  pass(5s);
  app::withdraw(ana.app, copy.nonce);
  store::remove_message(ana.app.store(), GENERAL, copy.id, store::AsOf::mine());
  lose_session([] {});
  ana.app.later([](app::App& app) { app::open_channel(app, GENERAL); });
  pass(5s);
  CHECK(ana.shows("line 1200."));
  const auto asked = server.seen("/channels/111/messages");
  CHECK(std::ranges::none_of(asked, [&](const Seen& seen) { return seen.path.ends_with(to_string(copy.id)); }));
}

TEST_CASE_FIXTURE(LongTalk, "a jump leads to a deleted message that the logger has kept") {
  jump_to(ADDRESS);
  store::edit_message(ana.app.store(), GENERAL, said[ADDRESS], store::AsOf::now())->deleted = true;
  const auto is_it = [&](const json::Value& message) { return id_of(message["id"]) == said[ADDRESS]; };
  remove_messages(server.world, server.channel(GENERAL), is_it);
  jump_to(700);
  look_around();
  jump_to(ADDRESS);
  CHECK(ana.shows("line 300."));
}

TEST_CASE_FIXTURE(LongTalk, "a jump leaves its reader where they are once they may no longer read old messages") {
  testing::SignedIn ben{server, "ben"};
  const auto jump_to = [&](int line) {
    ben.app.later([id = said[size_t(line)]](app::App& app) { app::jump_to_message(app, GENERAL, id); });
    pass(5s);
  };
  ben.app.later([](app::App& app) { app::open_channel(app, GENERAL); });
  jump_to(ADDRESS);
  hide_history(server);
  jump_to(50);
  CHECK(ben.shows("Couldn't find that message"));
  CHECK(ben.shows("line 300."));
}

TEST_CASE_FIXTURE(LongTalk, "a jump says that its message is gone, and the end shows as before") {
  size_t gone = ADDRESS;
  SUBCASE("far back") {}
  SUBCASE("the channel's first") {
    gone = 0;
  }
  server.ask("ben", "DELETE", "/channels/111/messages/" + to_string(said[gone]));
  jump_to(int(gone));
  CHECK(ana.shows("Couldn't find that message"));
  pass(5s);
  CHECK(ana.shows("line 1200."));
  CHECK(list().is_live());
}

TEST_CASE_FIXTURE(LongTalk, "a user who reads on far back gets the page that was lost on its way") {
  jump_to(ADDRESS);
  look_around();
  int lost = 0;
  const char* way = "before=";
  float by = 300;
  SUBCASE("up") {}
  SUBCASE("down") {
    way = "after=";
    by = -300;
  }
  server.weather = [&](const Seen& seen) {
    return seen.path.contains(way) && lost++ < 1 ? Fate::LostRequest : Fate::Fine;
  };
  CHECK(reads_on_to(ADDRESS + (by > 0 ? -120 : 220), by));
  CHECK(lost > 0);
}

TEST_CASE_FIXTURE(LongTalk, "a list far back is loaded again after a day, since its files' addresses have expired") {
  jump_to(ADDRESS);
  look_around();
  ana.app.later([](app::App& app) { app::open_channel(app, RECIPES); });
  pass(13h, 30s);
  const size_t before = server.seen("/channels/111/messages").size();
  ana.app.later([](app::App& app) { app::open_channel(app, GENERAL); });
  pass(10s);
  CHECK(ana.shows("line 300."));
  const size_t asked = server.seen("/channels/111/messages").size() - before;
  CHECK(asked > 0);
  CHECK(asked < 6);
}

TEST_CASE_FIXTURE(LongTalk,
                  "deleting a message in a channel that was left far back doesn't load everything since then") {
  look_around();
  jump_to(50);
  look_around();
  ana.app.later([](app::App& app) { app::open_channel(app, RECIPES); });
  pass(5s);
  std::vector<Snowflake> news;
  lose_session([&] {
    for (int i = 0; i < 3; ++i) news.push_back(say(fmt::format("<@{}>", server.person("ana").id.value)));
  });
  CHECK(store::mention_count(ana.app.store(), GENERAL) == 3);
  server.ask("ben", "DELETE", "/channels/111/messages/" + to_string(news[1]));
  pass(60s);
  CHECK(store::mention_count(ana.app.store(), GENERAL) == 2);
  CHECK(list().messages.size() < 300);
  ana.app.later([](app::App& app) { app::open_channel(app, GENERAL); });
  pass(5s);
  CHECK(ana.shows("line 50."));
}

TEST_CASE_FIXTURE(LongTalk, "a user who has left a channel far back soon hears that a message there wasn't sent") {
  server.weather = [](const Seen& seen) {
    return seen.method == "POST" && seen.path == "/channels/111/messages" ? Fate::LateRequest : Fate::Fine;
  };
  ana.type("soup");
  ana.key(toolkit::Key::Enter);
  look_around();
  jump_to(50);
  look_around();
  SUBCASE("for another channel") {
    ana.app.later([](app::App& app) { app::open_channel(app, RECIPES); });
  }
  SUBCASE("for the settings") {
    ana.click("User Settings");
  }
  pass(5s);
  server.fault("/channels/111/messages", {.status = 403});
  server.release();
  pass(10s);
  CHECK(ana.shows("weren't sent"));
  CHECK(list().messages.size() < 400);
}

TEST_CASE_FIXTURE(LongTalk, "a user who writes while a jump is on its way stays with the newest messages") {
  server.weather = [](const Seen& seen) { return seen.path.contains("around=") ? Fate::LateAnswer : Fate::Fine; };
  jump_to(ADDRESS);
  ana.type("never mind");
  ana.key(toolkit::Key::Enter);
  look_around();
  server.weather = {};
  server.release();
  pass(10s);
  CHECK(ana.shows("never mind"));
  say("an answer.");
  pass(5s);
  CHECK(ana.shows("an answer."));
}

TEST_CASE_FIXTURE(LongTalk, "a jump within the list isn't undone by the page of the jump before") {
  jump_to(900);
  look_around();
  server.weather = [](const Seen& seen) { return seen.path.contains("around=") ? Fate::LateAnswer : Fate::Fine; };
  jump_to(ADDRESS);
  jump_to(910);
  CHECK(ana.shows("line 910."));
  server.weather = {};
  server.release();
  pass(30s);
  CHECK(ana.shows("line 910."));
}

TEST_CASE_FIXTURE(LongTalk, "after several jumps, messages are missing in one place only, which the list shows") {
  server.weather = [](const Seen& seen) { return seen.path.contains("after=") ? Fate::LateAnswer : Fate::Fine; };
  for (const int line : {900, 600, ADDRESS}) jump_to(line);
  const auto& messages = list().messages;
  auto next = std::ranges::find(said, messages.front().id);
  std::vector<Snowflake> before_gaps;
  for (const store::Message& message : messages) {
    if (message.id != *next) before_gaps.push_back(*std::prev(next));
    next = std::next(std::ranges::find(said, message.id));
  }
  CHECK(before_gaps == std::vector{list().place_end});
}

TEST_CASE_FIXTURE(LongTalk, "a jump to a message that is gone leaves its reader where they are, also far back") {
  jump_to(700);
  SUBCASE("who has only just come there") {}
  SUBCASE("who has read there") {
    look_around();
  }
  server.ask("ben", "DELETE", "/channels/111/messages/" + to_string(said[ADDRESS]));
  jump_to(ADDRESS);
  CHECK(ana.shows("Couldn't find that message"));
  pass(5s);
  CHECK(ana.shows("line 700."));
}

TEST_CASE_FIXTURE(LongTalk, "a poll that is refused leaves its author where they read, and can be posted again") {
  jump_to(ADDRESS);
  look_around();
  server.fault("/channels/111/messages", {.status = 403, .method = "POST"});
  post_poll(ana);
  pass(30s);
  REQUIRE(ana.screen.find("Post"));
  CHECK(ana.shows("line 300."));
  ana.click("Post");
  CHECK(server.channel(GENERAL).messages.back()["poll"]["question"]["text"] == "Soup?");
  CHECK(ana.shows("line 1200."));
}

TEST_CASE_FIXTURE(LongTalk, "a user who runs a command far back sees its answer") {
  jump_to(ADDRESS);
  look_around();
  ana.type("/timer");
  ana.key(toolkit::Key::Enter);
  ana.type("12");
  ana.key(toolkit::Key::Enter);
  pass(2s);
  CHECK(ana.shows("Noted: timer minutes=12"));
}

TEST_CASE_FIXTURE(LongTalk, "a poll that is answered late leaves its author where they have jumped meanwhile") {
  server.weather = [](const Seen& seen) { return seen.method == "POST" ? Fate::LateAnswer : Fate::Fine; };
  post_poll(ana);
  ana.key(toolkit::Key::Escape);
  jump_to(ADDRESS);
  look_around();
  server.release();
  pass(5s);
  CHECK(ana.shows("line 300."));
}

TEST_CASE_FIXTURE(LongTalk, "without a connection, a jump within the last run's messages requests no others") {
  be_cut_off(1000);
  server.settle();
  store::show_cached_messages(ana.app.store(), RECIPES, {{.id = {5}, .content = "soup"}, {.id = {6}}});
  int requests = 0;
  server.weather = [&](const Seen&) { return ++requests, Fate::LostRequest; };
  ana.app.later([](app::App& app) {
    app::open_channel(app, RECIPES);
    app::jump_to_message(app, RECIPES, {5});
  });
  pass(30s);
  CHECK(ana.shows("soup"));
  CHECK(requests == 0);
}

TEST_CASE_FIXTURE(LongTalk, "without a connection, the wheel leads over a gap that nothing can fill") {
  be_cut_off(1000);
  server.settle();
  std::vector<store::Message> kept;
  for (uint64_t i = 1; i <= 80; ++i) kept.push_back({.id = {i}, .content = "soup"});
  store::show_cached_messages(ana.app.store(), RECIPES, std::move(kept));
  ana.app.later([](app::App& app) { app::open_channel(app, RECIPES); });
  ana.settle();
  ana.type("mine is better");
  ana.key(toolkit::Key::Enter);
  pass(5s);
  ana.screen.move({700, 400});
  ana.screen.wheel({0, 600});
  pass(5s);
  REQUIRE_FALSE(ana.shows("mine is better"));
  for (int i = 0; i < 10; ++i) {
    ana.screen.wheel({0, -300});
    pass(1s);
  }
  CHECK(ana.shows("mine is better"));
}

// Comes back to #general, where Ben has called her meanwhile. The place where she read isn't loaded yet.
void come_back_far_back(LongTalk& talk) {
  talk.jump_to(50);
  talk.look_around();
  talk.switch_to("ben");
  talk.say(fmt::format("<@{}>", talk.server.person("ana").id.value));
  talk.server.weather = [](const Seen& seen) { return seen.path.contains("around=") ? Fate::LateAnswer : Fate::Fine; };
  talk.switch_to("ana");
  talk.pass(1s, 100ms);
  REQUIRE(talk.ana.shows("line 1200."));
}

void let_pages_come(LongTalk& talk) {
  talk.server.weather = {};
  talk.server.release();
  talk.pass(5s);
}

TEST_CASE_FIXTURE(LongTalk, "what shows for a moment, until an old place is loaded, doesn't count as read") {
  come_back_far_back(*this);
  SUBCASE("where its user read") {}
  SUBCASE("of a jump from another channel") {
    ana.app.state<app::ScrollAnchors>() = {};
    ana.app.later([](app::App& app) { app::open_channel(app, RECIPES); });
    ana.settle();
    ana.app.later([this](app::App& app) {
      app::open_channel(app, GENERAL);
      app::jump_to_message(app, GENERAL, said[50]);
    });
  }
  ana.screen.move({650, 350});
  pass(1s, 100ms);
  let_pages_come(*this);
  CHECK(ana.shows("line 50."));
  CHECK(store::mention_count(ana.app.store(), GENERAL) == 1);
}

TEST_CASE_FIXTURE(LongTalk, "a user who writes before their old place is loaded stays with the newest messages") {
  come_back_far_back(*this);
  ana.type("thanks");
  ana.key(toolkit::Key::Enter);
  ana.screen.advance(2);
  let_pages_come(*this);
  CHECK(ana.shows("thanks"));
}

TEST_CASE_FIXTURE(LongTalk, "several jumps within the list don't request the same page again") {
  constexpr int NEAR_GAP = ADDRESS + 35;
  server.weather = [](const Seen& seen) { return seen.path.contains("after=") ? Fate::LateAnswer : Fate::Fine; };
  jump_to(ADDRESS);
  jump_to(NEAR_GAP);
  const size_t before = server.seen("/channels/111/messages").size();
  for (int i = 1; i < 12; ++i) {
    jump_to(NEAR_GAP + i);
    pass(1s);
  }
  CHECK(server.seen("/channels/111/messages").size() == before);
}

TEST_CASE_FIXTURE(LongTalk, "a user who leaves at once after a jump comes back to where they read, without a request") {
  look_around();
  ana.screen.wheel({0, 900});
  look_around();
  ana.app.later([this](app::App& app) {
    app::jump_to_message(app, GENERAL, said[ADDRESS]);
    app::open_channel(app, RECIPES);
  });
  pass(5s);
  const size_t before = server.seen("/channels/111/messages").size();
  ana.app.later([](app::App& app) { app::open_channel(app, GENERAL); });
  pass(5s);
  CHECK(server.seen("/channels/111/messages").size() == before);
}
