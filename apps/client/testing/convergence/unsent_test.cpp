#include <doctest/doctest.h>

#include "app/account/account_switch.h"
#include "app/account/session.h"
#include "app/awaited_channels.h"
#include "app/messages/drafts.h"
#include "app/messages/history.h"
#include "app/messages/message_actions.h"
#include "app/messages/outbox.h"
#include "app/messages/send_message.h"
#include "app/navigation.h"
#include "base/json/parse.h"
#include "discord/testing/edits.h"
#include "store/messages.h"
#include "store/read_states.h"
#include "testing/convergence/lost_line.h"
#include "text/format/local_time.h"

// Words that were entered but not sent stay visible to their user.
namespace {

using namespace std::chrono_literals;
using namespace discord::testing;
using app::SentMessage;

constexpr const char* MESSAGES = "/channels/111/messages";

struct Unsent : testing::LostLine {
  void lose_line() {
    server.weather = [](const Seen&) { return Fate::LostRequest; };
    be_cut_off(100);
    server.settle();
  }
  void line_returns() { server.weather = {}; }
  void others_write(int count) {
    for (int i = 0; i < count; ++i)
      post_message(server.world, server.channel(GENERAL), server.person("ben"), json::object({{"content", "soup"}}));
  }
  auto there(std::string_view text) {
    return std::ranges::count(server.channel(GENERAL).messages, text,
                              [](const json::Value& one) { return one["content"].text(); });
  }
  const store::Message& last() { return store::history(ana.app.store(), GENERAL)->messages.back(); }
  auto& sent() { return app::draft(ana.app, GENERAL).outbox.sent; }
  static std::string drafts_of(testing::SignedIn& last) { return drafts::to_text(app::own_drafts(last.app)); }
  void hand_on_drafts(std::string text, testing::SignedIn& next) {
    const app::AccountId account = *next.app.state<app::Session>().account;
    app::forget_drafts(next.app, account);
    app::drafts_read(next.app, account, std::move(text));
    pass(2s);
  }
  size_t posts_with(std::string_view text) {
    return size_t(std::ranges::count_if(
        server.seen(MESSAGES), [&](const Seen& one) { return one.method == "POST" && one.body.contains(text); }));
  }
};

}

TEST_CASE_FIXTURE(Unsent, "unsent: what was written without a line is sent when it is back, however long that takes") {
  lose_line();
  app::send_message(ana.app, GENERAL, "I can't come friday");
  app::send_message(ana.app, GENERAL, "sorry");
  app::send_message(ana.app, RECIPES, "the cake", {{"photo.png", std::make_shared<const std::string>("me")}});
  pass(600s, 5s);
  REQUIRE(sent().size() == 2);
  CHECK(sent()[0].state == SentMessage::IsOnItsWay);
  others_write(70);
  CHECK(errors() == 0);
  line_returns();
  pass(40s);
  CHECK(there("I can't come friday") == 1);
  CHECK(there("sorry") == 1);
  CHECK(server.channel(RECIPES).messages.back()["attachments"].items().size() == 1);
  CHECK(last().content == "sorry");
  CHECK(sent().empty());
}

TEST_CASE_FIXTURE(Unsent, "unsent: its answer was lost, and much was written since: it stands there once") {
  server.weather = [](const Seen& one) { return one.method == "POST" ? Fate::LostAnswer : Fate::LostRequest; };
  be_cut_off(100);
  server.gateway.drop({});
  server.gateway.forget();
  app::send_message(ana.app, GENERAL, "good night");
  server.settle();
  REQUIRE(there("good night") == 1);
  lose_line();
  clock.pass(8h);
  others_write(170);
  line_returns();
  pass(60s);
  CHECK(posts_with("good night") == 1);
  CHECK(there("good night") == 1);
  CHECK(sent().empty());
}

TEST_CASE_FIXTURE(Unsent, "unsent: it is looked for among what was said around its time, not in all that was missed") {
  lose_line();
  be_cut_off(1000);
  app::send_message(ana.app, GENERAL, "I'm on the train");
  pass(3600s, 10s);
  others_write(1000);
  line_returns();
  pass(60s);
  const auto reads_on = [](const Seen& one) { return one.path.contains("after="); };
  CHECK(std::ranges::count_if(server.seen(MESSAGES), reads_on) == 1);
  CHECK(there("I'm on the train") == 1);
}

TEST_CASE_FIXTURE(Unsent, "unsent: whoever is kicked before its answer comes finds it there once when they are back") {
  const Snowflake me = server.person("ana").id;
  server.weather = [](const Seen& one) { return one.path == MESSAGES ? Fate::LostAnswer : Fate::Fine; };
  be_cut_off(2);
  server.gateway.forget();
  app::send_message(ana.app, GENERAL, "good night");
  server.settle();
  remove_member(server.world, server.guild(KITCHEN), me);
  line_returns();
  pass(60s);
  REQUIRE(sent().size() == 1);  // it can't be found out any more whether it arrived
  add_member(server.world, server.guild(KITCHEN), me);
  pass(20s);
  CHECK(there("good night") == 1);
  CHECK(sent().empty());
  CHECK_FALSE(ana.shows("Your messages to general weren't sent."));
}

TEST_CASE_FIXTURE(Unsent, "unsent: it stands there once, also when the first request arrives after its repetition") {
  json::Value late;
  server.weather = [&](const Seen& one) {
    if (one.method != "POST" || one.path != MESSAGES || !late.is_null()) return Fate::Fine;
    late = json::parse(one.body).value();
    return Fate::LostRequest;
  };
  app::send_message(ana.app, GENERAL, "soup at seven");
  pass(5s);
  REQUIRE(there("soup at seven") == 1);
  server.ask("ana", "POST", MESSAGES, late);
  CHECK(there("soup at seven") == 1);
}

TEST_CASE_FIXTURE(Unsent, "unsent: a correction is what leaves, the old text never does") {
  int edits = 0;
  const auto correct = [&] {
    const Snowflake copy = last().id;
    app::start_edit(ana.app, GENERAL, copy);
    app::draft(ana.app, GENERAL).edits.at(copy).text = "the garden";
    app::save_edit(ana.app, GENERAL, copy);
    server.settle();
  };
  SUBCASE("while its file is uploaded") {
    server.fault("/upload/", {.kind = Fault::Stall});
    app::send_message(ana.app, GENERAL, "Cleo's present", {{"photo.png", std::make_shared<const std::string>("me")}});
    server.settle();
    correct();
    server.release();
  }
  SUBCASE("in slow mode") {
    server.fault(MESSAGES, {.kind = Fault::RateLimit, .method = "POST", .seconds = 20});
    app::send_message(ana.app, GENERAL, "first");
    app::send_message(ana.app, GENERAL, "Cleo's present");
    server.settle();
    correct();
  }
  SUBCASE("without a line") {
    lose_line();
    app::send_message(ana.app, GENERAL, "Cleo's present");
    server.settle();
    correct();
    line_returns();
  }
  SUBCASE("unless it was too late: then it is edited") {
    server.fault(MESSAGES, {.kind = Fault::Stall, .method = "POST"});
    app::send_message(ana.app, GENERAL, "Cleo's present");
    server.settle();
    correct();
    SUBCASE("") {}
    SUBCASE("also while its editor is open again") {
      app::start_edit(ana.app, GENERAL, last().id);
    }
    server.release();
    server.settle();
    app::close_edit(ana.app, GENERAL, last().id);
    edits = 1;
  }
  pass(60s);
  CHECK(there("the garden") == 1);
  CHECK(there("Cleo's present") == 0);
  CHECK(std::ranges::count(server.seen(MESSAGES), "PATCH", &Seen::method) == edits);
  CHECK(last().content == "the garden");
  CHECK(app::draft(ana.app, GENERAL).edits.empty());
}

TEST_CASE_FIXTURE(Unsent, "unsent: a refused message comes back into the message box with its picture") {
  server.fault(MESSAGES, {.status = 403, .method = "POST"});
  app::send_message(ana.app, GENERAL, "the cake", {{"photo.png", std::make_shared<const std::string>("me")}});
  pass(3s);
  REQUIRE(last().failed);
  others_write(3);
  server.settle();
  REQUIRE(last().failed);  // it stays below the newer messages
  CHECK(ana.shows("photo.png"));
  app::start_edit(ana.app, GENERAL, last().id);
  CHECK(app::draft(ana.app, GENERAL).text == "the cake");
  CHECK(app::draft(ana.app, GENERAL).files.size() == 1);
  CHECK(sent().empty());
  CHECK_FALSE(last().failed);
}

TEST_CASE_FIXTURE(Unsent, "unsent: what is kept of a conversation shows beside what is unsent") {
  store::Store& store = ana.app.store();
  store::Message copy{
      .id = store::copy_id("77"), .channel_id = RECIPES, .author = *store->me, .nonce = "77", .pending = true};
  store::apply_message_create(store, copy);
  store::show_cached_messages(store, RECIPES, {{.id = {5}, .channel_id = RECIPES}, {.id = {6}, .channel_id = RECIPES}});
  const auto& all = store::history(store, RECIPES)->messages;
  REQUIRE(all.size() == 3);
  CHECK(all.back().pending);
}

TEST_CASE_FIXTURE(Unsent, "unsent: the gateway's word is the answer, whatever the request says") {
  server.fault(MESSAGES, {.status = 500, .method = "POST", .times = 1000});
  app::send_message(ana.app, GENERAL, "here");
  const std::string nonce = sent().at(0).message.nonce;
  server.settle();
  server.gateway.tell(server.person("ana").id, "MESSAGE_CREATE",
                      json::object({{"id", to_string(app::make_nonce())},
                                    {"channel_id", GENERAL},
                                    {"content", "here"},
                                    {"nonce", nonce},
                                    {"author", json::object({{"id", server.person("ana").id}, {"username", "ana"}})}}));
  server.settle();
  pass(120s);
  CHECK(posts_with("here") <= 1);
  CHECK(sent().empty());
  CHECK_FALSE(last().failed);
}

TEST_CASE_FIXTURE(Unsent, "unsent: the next start tells what wasn't sent, until that was seen, and which files went") {
  constexpr const char *NOTICE = "Your messages to recipes, Eve weren't sent.",
                       *FILES = "Attach again in general: photo.png";
  app::draft(ana.app, GENERAL)
      .files.push_back(drafts::attached({"photo.png", std::make_shared<const std::string>("")}));
  server.fault("/channels/112/messages", {.status = 403, .method = "POST"});
  app::send_message(ana.app, RECIPES, "I can't come friday");
  server.settle();
  const Snowflake eve = server.person("eve").id;  // with whom there is no conversation yet
  app::draft(ana.app, eve).outbox.sent.push_back({.message = {.channel_id = eve, .content = "hello", .nonce = "77"}});
  testing::SignedIn second(server, "ana"), third(server, "ana");
  hand_on_drafts(drafts_of(ana), second);
  CHECK(second.shows(NOTICE));
  CHECK(second.shows(FILES));
  app::open_channel(second.app, RECIPES);
  pass(2s);
  CHECK(second.shows("Failed to send. Right-click to delete."));
  CHECK(second.shows("Your messages to Eve weren't sent."));
  hand_on_drafts(drafts_of(second), third);
  CHECK(third.shows("Your messages to Eve weren't sent."));
  CHECK_FALSE(third.shows(FILES));
}

TEST_CASE_FIXTURE(Unsent, "unsent: it shows in the open channel, however late the next start reads its drafts") {
  server.fault(MESSAGES, {.status = 403, .method = "POST"});
  app::send_message(ana.app, GENERAL, "I can't come friday");
  server.settle();
  const std::string failed = drafts_of(ana);
  SUBCASE("") {
    testing::SignedIn next(server, "ana");
    hand_on_drafts(failed, next);
    CHECK(next.shows("I can't come friday"));
    CHECK(next.shows("Failed to send. Right-click to delete."));
  }
  SUBCASE("once, if it has arrived after all") {
    keep_message(server.world, server.channel(GENERAL), server.person("ana"),
                 json::object({{"content", "I can't come friday"}}));
    REQUIRE(there("I can't come friday") == 1);
    testing::SignedIn next(server, "ana");
    hand_on_drafts(failed, next);
    CHECK_FALSE(next.shows("Failed to send. Right-click to delete."));
    CHECK(app::draft(next.app, GENERAL).outbox.sent.empty());
  }
}

// The program ends while there is no network, and starts again once there is.
struct NextStart : Unsent {
  std::unique_ptr<testing::SignedIn> ben = std::make_unique<testing::SignedIn>(server, "ben");
  const Snowflake message = id_of(post_message(server.world, server.channel(GENERAL), server.person("ben"),
                                               json::object({{"content", "two"}}))["id"]);
  void end_and_start(const std::function<void()>& before_it_ends, Snowflake first_channel = GENERAL) {
    server.settle();
    server.weather = [](const Seen&) { return Fate::LostRequest; };
    before_it_ends();
    pass(3s);
    const std::string drafts = drafts_of(*ben);
    ben.reset();
    line_returns();
    pass(5s);
    CHECK(there("two") == 1);
    ben = std::make_unique<testing::SignedIn>(server, "ben");
    app::open_channel(ben->app, first_channel);
    hand_on_drafts(drafts, *ben);
  }
};

TEST_CASE_FIXTURE(NextStart, "unsent: a deletion without a line happens at the next start") {
  SUBCASE("") {
    end_and_start([&] { app::delete_message(ben->app, GENERAL, message); });
    CHECK(there("two") == 0);
    CHECK_FALSE(ben->shows("Couldn't delete message"));
  }
  SUBCASE("or its refusal is told") {
    server.fault(fmt::format("{}/{}", MESSAGES, message.value), {.status = 403, .method = "DELETE"});
    end_and_start([&] { app::delete_message(ben->app, GENERAL, message); });
    CHECK(ben->shows("Couldn't delete message"));
    CHECK(ben->shows("two"));
  }
  CHECK(drafts_of(*ben) == drafts::NOTHING);
}

TEST_CASE_FIXTURE(NextStart, "unsent: a question above my first message stays unread, as I write a second") {
  pass(3s);
  server.weather = [&](const Seen& one) {
    return one.method == "POST" && one.path == MESSAGES ? Fate::LateRequest : Fate::Fine;
  };
  app::send_message(ben->app, GENERAL, "back in a minute");
  app::send_message(ben->app, GENERAL, "or two");
  server.settle();
  app::open_channel(ben->app, RECIPES);
  post_message(server.world, server.channel(GENERAL), server.person("dan"), json::object({{"content", "smoke!"}}));
  server.settle();
  server.release();
  pass(1s);
  CHECK(store::channel_unread(ben->app.store(), GENERAL));
  server.release();
  pass(10s);
  CHECK(there("or two") == 1);
  CHECK(store::channel_unread(ben->app.store(), GENERAL));
  CHECK(drafts_of(*ben) == drafts::NOTHING);
}

TEST_CASE_FIXTURE(NextStart, "unsent: the next start names the channel of a correction that wasn't saved") {
  constexpr const char* NOTICE = "Your messages to general weren't sent.";
  const auto correct = [&] {
    app::start_edit(ben->app, GENERAL, message);
    app::draft(ben->app, GENERAL).edits.at(message).text = "too";
    app::save_edit(ben->app, GENERAL, message);
  };
  SUBCASE("") {
    end_and_start(correct, RECIPES);
    CHECK(ben->shows(NOTICE));
    app::open_channel(ben->app, GENERAL);
  }
  SUBCASE("also of one that is out of sight in the open channel") {
    for (int i = 0; i < 40; ++i)
      post_message(server.world, server.channel(GENERAL), server.person("ana"), json::object({{"content", "and"}}));
    end_and_start(correct);
    CHECK(ben->shows(NOTICE));
    app::jump_to_message(ben->app, GENERAL, message);
  }
  pass(2s);
  CHECK(ben->shows("too"));
  CHECK_FALSE(ben->shows(NOTICE));
}

TEST_CASE_FIXTURE(Unsent, "unsent: nothing is given up while the line is away without a word") {
  for (const char* text : {"one", "two"}) app::send_message(ana.app, GENERAL, text);
  pass(3s);
  const Snowflake deleted = last().id, edited = (&last())[-1].id;
  server.weather = [](const Seen&) { return Fate::LostRequest; };
  server.gateway.hold(true);
  server.fault("/gateway", {.status = 502, .times = 10});
  app::send_message(ana.app, GENERAL, "on the train");
  app::start_edit(ana.app, GENERAL, edited);
  app::draft(ana.app, GENERAL).edits.at(edited).text = "uno";
  app::save_edit(ana.app, GENERAL, edited);
  app::delete_message(ana.app, GENERAL, deleted);
  for (int second = 0; second < 80; ++second) {
    pass(1s, 100ms);
    CHECK(errors() == 0);
  }
  server.weather = {};
  server.gateway.hold(false);
  pass(120s);
  CHECK(there("on the train") == 1);
  CHECK(there("uno") == 1);
  CHECK(there("two") == 0);
  CHECK(sent().empty());
}

TEST_CASE_FIXTURE(Unsent, "unsent: the first words to somebody new are told after a reload, and wait in their place") {
  const Snowflake eve = server.person("eve").id;
  server.weather = [](const Seen& one) { return one.path.ends_with("/@me/channels") ? Fate::LostRequest : Fate::Fine; };
  app::message_user(ana.app, eve, {"hello"});
  server.settle();
  app::reload_account(ana.app);
  pass(5s);
  CHECK(ana.shows("Your messages to Eve weren't sent."));
  SUBCASE("the conversation is made later") {}
  SUBCASE("it is made at once, as the line returns") {
    line_returns();
    pass(60s);
  }
  line_returns();
  app::message_user(ana.app, eve);
  pass(60s);
  CHECK(ana.shows("hello"));
  CHECK(ana.shows("Failed to send. Right-click to delete."));
  CHECK_FALSE(app::awaited_channel(ana.app, eve));
}

TEST_CASE_FIXTURE(Unsent, "unsent: a slow start doesn't tell that a message wasn't sent which has arrived") {
  const json::Value recipients = json::list({to_string(server.person("ben").id)});
  const auto made = server.ask("ana", "POST", "/users/@me/channels", json::object({{"recipients", recipients}}));
  const Snowflake conversation = id_of(made.body["id"]);
  const json::Value arrived = json::object({{"content", "hello"}, {"nonce", "77"}});
  keep_message(server.world, server.channel(conversation), server.person("ana"), arrived);
  SentMessage sent{.message = {.channel_id = conversation, .content = "hello", .nonce = "77"}};
  app::draft(ana.app, conversation).outbox.sent.push_back(sent);
  server.settle();
  const std::string drafts = drafts_of(ana);
  server.gateway.hold(true);
  app::reload_account(ana.app);
  hand_on_drafts(drafts, ana);
  CHECK_FALSE(ana.shows("weren't sent"));
  server.gateway.hold(false);
  pass(5s);
  CHECK_FALSE(ana.shows("weren't sent"));
  CHECK(app::draft(ana.app, conversation).outbox.sent.empty());
}

TEST_CASE_FIXTURE(Unsent, "unsent: what is being scheduled during a reload comes back only if it is refused") {
  constexpr const char* SCHEDULED = "/users/@me/scheduled-messages";
  server.weather = [](const Seen& one) { return one.path.ends_with(SCHEDULED) ? Fate::LateRequest : Fate::Fine; };
  app::Draft& draft = app::draft(ana.app, GENERAL);
  draft.send_at = format::now_ms() + 3'600'000;
  ana.type("soup at seven");
  ana.key(toolkit::Key::Enter);
  app::reload_account(ana.app);
  pass(3s);
  CHECK(draft.text.empty());
  server.fault(SCHEDULED, {.status = 403});
  server.release();
  pass(3s);
  CHECK(draft.text == "soup at seven");
  CHECK(draft.send_at);
}
