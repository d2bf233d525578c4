#include <doctest/doctest.h>

#include "app/account/own_status.h"
#include "app/awaited_channels.h"
#include "app/desktop/leaving.h"
#include "app/messages/drafts.h"
#include "app/messages/send_message.h"
#include "app/navigation.h"
#include "app/requests.h"
#include "discord/model/flags.h"
#include "discord/routes/channels.h"
#include "discord/testing/edits.h"
#include "store/channels.h"
#include "store/read_states.h"
#include "testing/convergence/lost_line.h"
#include "testing/signed_in.h"

namespace {

using discord::model::Snowflake;
using discord::testing::Fate, discord::testing::Fault, discord::testing::GENERAL, discord::testing::KITCHEN,
    discord::testing::RECIPES;
using json::list, json::object;
using namespace std::chrono_literals;

// A thread that dan's client doesn't know, since it is archived.
struct Archive {
  testing::Server server;
  Snowflake thread;
  testing::SignedIn dan;

  Archive() : thread(archived_thread(server)), dan(server, "dan") { app::open_channel(dan.app, GENERAL); }

  static Snowflake archived_thread(testing::Server& server) {
    const json::Value fields = object({{"name", "soups"}, {"type", 11}, {"parent_id", RECIPES}});
    discord::testing::Channel& thread = add_channel(server.world, server.guild(KITCHEN), fields);
    archive(server, thread, true);
    return thread.id;
  }
  static void archive(testing::Server& server, discord::testing::Channel& thread, bool archived) {
    change_channel(server.world, thread, object({{"thread_metadata", object({{"archived", archived}})}}));
  }

  std::string path() const { return "/channels/" + to_string(thread); }
  std::optional<Snowflake> open() { return app::place(dan.app).channel; }
};

}

TEST_CASE_FIXTURE(Archive, "a thread that is fetched late is as the gateway has told it meanwhile") {
  server.fault(path(), {.kind = Fault::Stall});
  app::open_unknown_thread(dan.app, thread);
  dan.settle();
  archive(server, server.channel(thread), false);
  dan.settle();
  server.release();
  dan.settle();
  CHECK(open() == thread);
  CHECK_FALSE(store::channel(dan.app.store(), thread)->thread_metadata->archived);
}

TEST_CASE_FIXTURE(Archive, "a thread that was deleted while the session was lost doesn't stay open") {
  app::open_unknown_thread(dan.app, thread);
  dan.settle();
  server.gateway.forget();
  server.gateway.drop({});
  remove_channel(server.world, server.channel(thread));
  server.fault(path(), {});  // the question for the thread itself
  CHECK(server.until([&] { return open() == RECIPES; }));
}

TEST_CASE_FIXTURE(Archive, "what was sent to a thread that has gone is in its message box once, as it was corrected") {
  server.fault(path(), {.kind = Fault::Stall});
  app::open_unknown_thread(dan.app, thread);
  dan.type("leek");
  dan.key(toolkit::Key::Enter);
  dan.key(toolkit::Key::ArrowUp);
  dan.type("s");
  remove_channel(server.world, server.channel(thread));
  dan.settle();
  server.release();
  dan.settle();
  const app::Draft& draft = app::draft(dan.app, thread);
  CHECK(draft.text == "leeks");
  CHECK(draft.edits.empty());
}

TEST_CASE_FIXTURE(Archive, "a thread that is hidden from me while it is fetched doesn't stay open") {
  server.fault(path(), {.kind = Fault::Stall});
  app::open_unknown_thread(dan.app, thread);
  dan.settle();
  const json::Value nobody = discord::testing::permission_bits({discord::model::VIEW_CHANNEL});
  change_channel(server.world, server.channel(RECIPES),
                 object({{"permission_overwrites", list({object({{"id", KITCHEN}, {"deny", nobody}})})}}));
  dan.settle();
  server.release();
  dan.settle();
  CHECK(open() == GENERAL);
}

TEST_CASE_FIXTURE(testing::LostLine, "whoever writes to somebody new goes on while the line is cut") {
  const Snowflake eve = server.person("eve").id;
  server.fault("/users/@me/channels", {.kind = Fault::Cut, .times = 2});
  ana.app.later([=](app::App& app) { app::message_user(app, eve); });
  ana.frame();
  ana.type("Soup or");
  CHECK_FALSE(app::losses(ana.app).changes);
  pass(1s);
  ana.type(" salad?");
  pass(10s);
  CHECK(errors() == 0);
  CHECK(store::direct_message_with(ana.app.store(), eve)->id == app::place(ana.app).channel);
  CHECK(app::draft(ana.app, *app::place(ana.app).channel).text == "Soup or salad?");
}

TEST_CASE_FIXTURE(testing::LostLine, "a conversation that is closed and opened again at once stays") {
  const Snowflake eve = server.person("eve").id;
  const auto write = [&] {
    ana.app.later([=](app::App& app) { app::message_user(app, eve); });
    ana.frame();
    pass(1s);
  };
  write();
  const Snowflake conversation = *app::place(ana.app).channel;
  const char* slow = "DELETE";
  Fate fate = Fate::LostRequest;
  bool is_reloaded = false;
  SUBCASE("while its end is on its way") {}
  SUBCASE("while its end is repeated, and after a reload") {
    fate = Fate::LostAnswer;
    is_reloaded = true;
  }
  SUBCASE("while another change is, and the gateway is late") {
    slow = "PATCH";
    server.gateway.hold(true);
  }
  server.weather = [=](const auto& seen) { return seen.method == slow ? fate : Fate::Fine; };
  app::set_status(ana.app, "dnd");
  app::close_conversation(ana.app, conversation);
  if (is_reloaded) {
    pass(1s);
    app::reload_account(ana.app);
    pass(1s);
  }
  write();
  server.weather = {};
  server.gateway.hold(false);
  server.release();
  pass(20s);
  CHECK(server.seen("/users/@me/channels").size() <= 3);
  CHECK(app::place(ana.app).channel == conversation);
  CHECK(store::channel(ana.app.store(), conversation));
}

TEST_CASE_FIXTURE(testing::LostLine, "a conversation is closed while another request is lost") {
  std::vector<Snowflake> conversations;
  for (const char* name : {"dan", "eve"}) {
    const json::Value people = list({to_string(server.person(name).id)});
    const json::Value opened = server.ask("ana", "POST", "/users/@me/channels", object({{"recipients", people}})).body;
    conversations.push_back(*discord::model::id_from(opened["id"]));
  }
  pass(5s);
  const auto lose = [&](const std::string& path) {
    server.weather = [=](const auto& seen) { return seen.path.starts_with(path) ? Fate::LostRequest : Fate::Fine; };
  };
  SUBCASE("that closes another one") {
    lose("/channels/" + to_string(conversations[0]));
    app::close_conversation(ana.app, conversations[0]);
  }
  SUBCASE("that opens another one") {
    lose("/users/@me/channels");
    ana.app.later([=, cleo = server.person("cleo").id](app::App& app) { app::message_user(app, cleo); });
    ana.frame();
  }
  app::close_conversation(ana.app, conversations[1]);
  pass(60s);
  CHECK_FALSE(store::channel(ana.app.store(), conversations[1]));
}

TEST_CASE_FIXTURE(testing::LostLine, "a conversation opens at once while a group can't be left") {
  const Snowflake cleo = server.person("cleo").id;
  const json::Value people = list({to_string(server.person("dan").id), to_string(server.person("eve").id)});
  const json::Value group = server.ask("ana", "POST", "/users/@me/channels", object({{"recipients", people}})).body;
  pass(5s);
  server.weather = [](const auto& seen) { return seen.method == "DELETE" ? Fate::LateRequest : Fate::Fine; };
  app::request(ana.app, discord::routes::close_conversation(*discord::model::id_from(group["id"])), nullptr, nullptr);
  ana.app.later([=](app::App& app) { app::message_user(app, cleo); });
  ana.frame();
  pass(3s);
  CHECK(store::direct_message_with(ana.app.store(), cleo));
}

TEST_CASE_FIXTURE(testing::LostLine, "a question that comes while its conversation is being closed brings it back") {
  const json::Value people = list({to_string(server.person("cleo").id)});
  const json::Value opened = server.ask("ana", "POST", "/users/@me/channels", object({{"recipients", people}})).body;
  const Snowflake conversation = *discord::model::id_from(opened["id"]);
  const auto write = [&](const char* name) {
    const std::string path = "/channels/" + to_string(conversation) + "/messages";
    server.ask(name, "POST", path, object({{"content", "Are you coming?"}}));
  };
  write("cleo");  // it is closed with a badge
  pass(5s);
  bool is_asked = true;
  Fate fate = Fate::LateRequest;
  SUBCASE("before its end") {}
  SUBCASE("before its end is repeated, and the gateway is late") {
    fate = Fate::LostAnswer;
  }
  SUBCASE("and it can't be closed") {
    fate = Fate::Refused;
  }
  SUBCASE("but my own words don't") {
    is_asked = false;
  }
  SUBCASE("nor do they when the gateway is late") {
    is_asked = false;
    fate = Fate::LostAnswer;
  }
  server.weather = [=](const auto& seen) { return seen.method == "DELETE" ? fate : Fate::Fine; };
  app::close_conversation(ana.app, conversation);
  pass(100ms, 100ms);
  server.gateway.hold(fate == Fate::LostAnswer);
  write(is_asked ? "cleo" : "ana");
  pass(fate == Fate::Refused ? 15s : 100ms, 100ms);
  server.weather = {};
  for (int second = 0; second < 5; ++second) {
    server.release();
    pass(1s);
  }
  server.gateway.hold(false);
  pass(5s);
  CHECK(bool(store::channel(ana.app.store(), conversation)) == is_asked);
  CHECK(store::unread_mention_count(ana.app.store()) == (is_asked ? 2 : 0));
}

TEST_CASE_FIXTURE(testing::LostLine,
                  "a question that crosses my last words before I close the conversation is unread") {
  const json::Value people = list({to_string(server.person("cleo").id)});
  const json::Value opened = server.ask("ana", "POST", "/users/@me/channels", object({{"recipients", people}})).body;
  const Snowflake conversation = *discord::model::id_from(opened["id"]);
  const std::string path = "/channels/" + to_string(conversation) + "/messages";
  bool is_asked = true, has_answered = false, is_gateway_late = false;
  int last_words = 1;
  SUBCASE("asked") {}
  SUBCASE("asked, after two of them") {
    last_words = 2;
  }
  SUBCASE("not asked") {
    is_asked = false;
  }
  SUBCASE("not asked, but answered before I closed it") {
    is_asked = false;
    has_answered = true;
    SUBCASE("") {}
    SUBCASE("while the gateway was late") {
      is_gateway_late = true;
    }
  }
  server.ask("cleo", "POST", path, object({{"content", "Hi"}}));
  app::open_channel(ana.app, conversation);
  pass(5s);
  server.weather = [&](const auto& seen) {
    return seen.method == "DELETE" ? Fate::LostRequest : seen.path == path ? Fate::LateRequest : Fate::Fine;
  };
  for (int i = 0; i < last_words; ++i) app::send_message(ana.app, conversation, "bye");
  pass(100ms, 100ms);
  if (has_answered) server.ask("cleo", "POST", path, object({{"content", "ok, bye"}}));
  pass(100ms, 100ms);
  server.gateway.hold(is_gateway_late);
  for (int i = 0; is_gateway_late && i < 2; ++i) {  // my words, and their answer
    server.release();
    pass(100ms, 100ms);
  }
  app::close_conversation(ana.app, conversation);
  pass(100ms, 100ms);
  if (is_asked) server.ask("cleo", "POST", path, object({{"content", "Shall I bring wine?"}}));
  pass(100ms, 100ms);
  for (int i = 0; i < last_words; ++i) {
    server.release();
    pass(500ms, 100ms);
  }
  server.weather = {};
  server.gateway.hold(false);
  pass(30s);
  CHECK(bool(store::channel(ana.app.store(), conversation)) == is_asked);
  CHECK(store::unread_mention_count(ana.app.store()) == is_asked);
}

TEST_CASE_FIXTURE(testing::LostLine, "my last words are said before I leave") {
  std::vector<std::string> people{to_string(server.person("cleo").id)};
  std::vector<app::FileUpload> files;
  std::chrono::seconds lateness = 3s;
  SUBCASE("a conversation") {}
  SUBCASE("a group") {
    people.push_back(to_string(server.person("dan").id));
    lateness = 9s;
    SUBCASE("with a file") {
      files = {{"map.txt", std::make_shared<const std::string>("Turn left.")}};
    }
    SUBCASE("with text alone") {}
  }
  const json::Value opened = server.ask("ana", "POST", "/users/@me/channels", object({{"recipients", people}})).body;
  const Snowflake place = *discord::model::id_from(opened["id"]);
  pass(5s);
  server.weather = [](const auto& seen) { return seen.method == "POST" ? Fate::LateRequest : Fate::Fine; };
  app::send_message(ana.app, place, "I must go.");
  app::send_message(ana.app, place, "Bye!", files);
  pass(100ms, 100ms);
  if (people.size() == 1)
    app::close_conversation(ana.app, place);
  else
    app::request(ana.app, discord::routes::close_conversation(place));
  for (int late = 0; late < 3; ++late) {
    pass(lateness);
    server.release();
  }
  server.weather = {};
  pass(20s);
  REQUIRE(server.channel(place).messages.size() >= 2);
  CHECK(server.channel(place).messages[1]["content"].text() == "Bye!");
  CHECK_FALSE(store::channel(ana.app.store(), place));
}

TEST_CASE_FIXTURE(testing::LostLine, "whoever leaves a group is told which of their last words it didn't get") {
  const json::Value people = list({to_string(server.person("cleo").id), to_string(server.person("dan").id)});
  const json::Value opened = server.ask("ana", "POST", "/users/@me/channels", object({{"recipients", people}})).body;
  const Snowflake group = *discord::model::id_from(opened["id"]);
  pass(5s);
  server.weather = [](const auto& seen) { return seen.method == "PUT" ? Fate::LateRequest : Fate::Fine; };
  app::send_message(ana.app, group, "Bye!", {{"map.txt", std::make_shared<const std::string>("Turn left.")}});
  pass(1s);
  app::request(ana.app, discord::routes::close_conversation(group));
  pass(50s);
  CHECK(store::channel(ana.app.store(), group));
  pass(20s);
  CHECK_FALSE(store::channel(ana.app.store(), group));
  server.weather = {};
  server.release();
  pass(60s);
  const auto& toasts = ana.app.state<app::Toasts>().list;
  REQUIRE(toasts.size() == 1);
  CHECK(toasts[0].words == "Bye!\nmap.txt");
}

TEST_CASE_FIXTURE(testing::LostLine, "whoever leaves a group twice, as it is still there, isn't told that they can't") {
  const json::Value people = list({to_string(server.person("cleo").id), to_string(server.person("dan").id)});
  const json::Value opened = server.ask("ana", "POST", "/users/@me/channels", object({{"recipients", people}})).body;
  const Snowflake group = *discord::model::id_from(opened["id"]);
  app::open_channel(ana.app, group);
  server.settle();
  for (const bool silent : {false, true})
    app::request(ana.app, discord::routes::close_conversation(group, silent), "Couldn't leave the group: {e}");
  server.settle();
  CHECK_FALSE(store::channel(ana.app.store(), group));
  CHECK(ana.app.state<app::Toasts>().list.empty());
}

TEST_CASE_FIXTURE(testing::LostLine,
                  "a conversation that can't be closed is there again, though nobody can be reached") {
  const json::Value people = list({to_string(server.person("cleo").id)});
  const json::Value opened = server.ask("ana", "POST", "/users/@me/channels", object({{"recipients", people}})).body;
  pass(5s);
  server.weather = [](const auto&) { return Fate::LostRequest; };
  app::close_conversation(ana.app, *discord::model::id_from(opened["id"]));
  pass(15s);
  CHECK(store::direct_message_with(ana.app.store(), server.person("cleo").id));
  app::close_conversation(ana.app, *discord::model::id_from(opened["id"]));
  pass(2s);
  server.weather = {};
  pass(60s);
  CHECK_FALSE(store::direct_message_with(ana.app.store(), server.person("cleo").id));
}
