#include <ranges>
#include <set>

#include <doctest/doctest.h>

#include "app/account/session.h"
#include "app/messages/drafts.h"
#include "app/messages/message_actions.h"
#include "app/messages/outbox.h"
#include "app/messages/send_message.h"
#include "app/navigation.h"
#include "app/requests.h"
#include "base/json/reader.h"
#include "discord/routes/channels.h"
#include "discord/testing/edits.h"
#include "store/channels.h"
#include "store/members.h"
#include "store/message_rights.h"
#include "store/messages.h"
#include "store/read_states.h"
#include "testing/service_ahead.h"
#include "testing/signed_in.h"
#include "text/format/local_time.h"

namespace {

using namespace discord::testing;
using json::object, toolkit::Key;

constexpr const char* MESSAGES = "/channels/111/messages";

struct Kitchen {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};

  std::vector<store::Message> shown(Snowflake channel, std::string_view content) {
    server.settle();
    std::vector<store::Message> found;
    if (const auto* history = store::history(ana.app.store(), channel))
      for (const store::Message& message : history->messages)
        if (message.content == content) found.push_back(message);
    return found;
  }
  Snowflake conversation_with(std::string_view name) {
    server.settle();
    const store::Channel* channel = store::direct_message_with(ana.app.store(), server.person(name).id);
    REQUIRE(channel);
    return channel->id;
  }
};

TEST_CASE("delivery: a sloppy server loses nothing") {
  testing::Server server;
  server.set_sloppy();
  testing::SignedIn ana{server, "ana"}, ben{server, "ben"};
  CHECK(ben.shows("Is there any left?"));
  CHECK(ben.shows("recipes"));
  CHECK_FALSE(ben.shows("pantry"));
  CHECK(ben.shows("Cleo Marsh"));
  const size_t before = server.channel(GENERAL).messages.size();

  ana.type("Only crumbs.");
  ana.key(Key::Enter);

  CHECK(ben.shows("Only crumbs."));
  CHECK(server.channel(GENERAL).messages.size() == before + 1);
  CHECK_FALSE(app::is_sending(ana.app));
}

TEST_CASE("delivery: a sloppy server's null is a list without hits, and its quoted code is a code") {
  testing::Server server;
  server.set_sloppy();
  testing::SignedIn ana{server, "ana"};
  ana.click("Search Kitchen Table");
  ana.type("unobtainium");
  ana.key(Key::Enter);
  CHECK(ana.shows("No results. Try a different search."));

  std::optional<uint64_t> code;
  app::request(ana.app, discord::routes::channel({404}),
               [&](app::App&, const discord::http::ApiResult<json::Value>& answer) { code = answer.error().code; });
  server.settle();
  CHECK(code == 10003);
}

TEST_CASE_FIXTURE(Kitchen, "delivery: a 200 means sent, whatever its body") {
  server.fault(MESSAGES, {.status = 200, .method = "POST"});
  app::send_message(ana.app, GENERAL, "once");
  server.settle();
  CHECK_FALSE(app::is_sending(ana.app));
  CHECK(std::ranges::count_if(server.seen(MESSAGES), [](const Seen& one) { return one.body.contains("once"); }) == 1);
}

TEST_CASE_FIXTURE(Kitchen, "delivery: without an echo the answer replaces the grey copy") {
  store::Store& store = ana.app.store();
  const store::Message sent{
      .id = {app::make_nonce().value + 9}, .channel_id = GENERAL, .author = *store->me, .content = "hi"};
  store::Message copy = sent;
  copy.id = app::make_nonce();
  copy.nonce = "7";
  copy.pending = true;
  store::apply_message_create(store, copy);
  SUBCASE("the history has it already, without a nonce") {
    store::apply_message_create(store, sent);
  }
  SUBCASE("nobody has told of it") {}
  store::apply_message_sent(store, GENERAL, "7", sent);
  REQUIRE(shown(GENERAL, "hi").size() == 1);
  CHECK_FALSE(shown(GENERAL, "hi")[0].pending);
}

TEST_CASE_FIXTURE(Kitchen, "delivery: a channel keeps its order and holds up no other") {
  server.fault(MESSAGES, {.kind = Fault::Stall, .method = "POST"});
  for (const char* text : {"one", "two"}) app::send_message(ana.app, GENERAL, text);
  app::send_message(ana.app, RECIPES, "elsewhere");
  CHECK(server.until([&] {
    return !server.channel(RECIPES).messages.empty() &&
           server.channel(RECIPES).messages.back()["content"].text() == "elsewhere";
  }));
  CHECK(server.channel(GENERAL).messages.back()["content"].text() != "two");
  server.release();
  CHECK(server.until([&] { return server.channel(GENERAL).messages.back()["content"].text() == "two"; }));
}

// The service forgets nonces, and its history doesn't contain them.
TEST_CASE_FIXTURE(Kitchen, "delivery: messages whose answers get lost with the line stand there once each") {
  size_t lost = 0;
  server.weather = [&](const Seen& seen) {
    if (seen.method != "POST" || seen.path != MESSAGES || lost == 2) return Fate::Fine;
    ++lost;
    server.gateway.forget();
    return Fate::LostAnswer;
  };
  for (int i = 0; i < 2; ++i) app::send_message(ana.app, GENERAL, "Good night!");
  CHECK(server.until([&] {
    server.settle();
    return lost == 2 && !app::is_sending(ana.app);
  }));
  CHECK(std::ranges::count(server.channel(GENERAL).messages, "Good night!",
                           [](const json::Value& message) { return message["content"].text(); }) == 2);
  CHECK(server.until([&] { return shown(GENERAL, "Good night!").size() == 2; }));
}

TEST_CASE_FIXTURE(Kitchen, "delivery: though the clock is slow, a sent message is found behind many others") {
  constexpr std::chrono::milliseconds SLOW = std::chrono::minutes(20);
  auto& messages = server.channel(RECIPES).messages;
  std::vector<std::string> asked;
  server.weather = [&](const Seen& seen) {
    if (!seen.path.starts_with("/channels/112/messages")) return Fate::Fine;
    asked.push_back(seen.method);
    if (asked.size() == 2)  // the ids are of the service's time
      for (json::Value& message : messages)
        message.set("id", Snowflake{id_of(message["id"]).value + (uint64_t(SLOW.count()) << 22)});
    if (asked.size() > 1) return Fate::Fine;
    for (int i = 0; i < 60; ++i)
      keep_message(server.world, server.channel(RECIPES), server.person("ben"), object({{"content", "Me first"}}));
    server.gateway.forget();
    return Fate::LostAnswer;
  };
  const testing::ServiceAhead ahead(SLOW);
  app::send_message(ana.app, RECIPES, "Good night!");
  CHECK(server.until([&] { return !app::is_sending(ana.app); }));
  CHECK(asked == std::vector<std::string>{"POST", "GET", "GET"});
}

TEST_CASE_FIXTURE(Kitchen, "delivery: the same word twice arrives twice, though the second request fails") {
  int requests = 0;
  server.weather = [&](const Seen& seen) {
    return seen.method == "POST" && seen.path == MESSAGES && ++requests == 2 ? Fate::LostRequest : Fate::Fine;
  };
  const size_t before = server.channel(GENERAL).messages.size();
  for (int i = 0; i < 2; ++i) app::send_message(ana.app, GENERAL, "No!");
  CHECK(server.until([&] { return !app::is_sending(ana.app); }));
  CHECK(server.channel(GENERAL).messages.size() == before + 2);
}

// Files hold up no other message, so the second photo may be there before the first one is tried again.
TEST_CASE_FIXTURE(Kitchen, "delivery: photos without words arrive once each though the first request fails") {
  Fate fate = Fate::LostRequest;
  SUBCASE("on its way") {}
  SUBCASE("at the service") {
    fate = Fate::Refused;
  }
  SUBCASE("on its way back") {
    fate = Fate::LostAnswer;
  }
  bool has_failed = false;
  server.weather = [&](const Seen& seen) {
    const bool is_photo = seen.method == "POST" && seen.path == MESSAGES;
    return is_photo && !std::exchange(has_failed, true) ? fate : Fate::Fine;
  };
  const size_t before = server.channel(GENERAL).messages.size();
  for (const char* photo : {"crumbs", "the last piece"})
    app::send_message(ana.app, GENERAL, "", {{"image.png", std::make_shared<const std::string>(photo)}});
  CHECK(server.until([&] {
    server.settle();
    return !app::is_sending(ana.app);
  }));
  std::set<std::optional<int64_t>> sizes;
  for (const json::Value& message : server.channel(GENERAL).messages | std::views::drop(before))
    sizes.insert(message["attachments"].items()[0]["size"].integer());
  CHECK(sizes == std::set<std::optional<int64_t>>{6, 14});
  CHECK(server.channel(GENERAL).messages.size() == before + 2);
}

TEST_CASE_FIXTURE(Kitchen, "delivery: a file is never uploaded unencrypted") {
  server.gateway.mutate = [](const json::Value& answer) {
    const json::Value slot = object({{"upload_url", "http://storage.example/upload/1"}, {"upload_filename", "1"}});
    return answer["attachments"].items().empty() ? answer : object({{"attachments", json::list({slot})}});
  };
  app::send_message(ana.app, GENERAL, "", {{"image.png", std::make_shared<const std::string>("me")}});
  CHECK(ana.shows("isn't secure"));
  CHECK(server.seen("/upload/").empty());
}

TEST_CASE_FIXTURE(Kitchen, "delivery: a refused message stays refused though the same words arrive after it") {
  server.fault(MESSAGES, {.status = 403, .method = "POST"});
  for (int i = 0; i < 2; ++i) {
    app::send_message(ana.app, GENERAL, "Good night!");
    server.settle();
  }
  store::read_anew(ana.app.store(), GENERAL);
  CHECK(std::ranges::count(shown(GENERAL, "Good night!"), true, &store::Message::failed) == 1);
  CHECK(shown(GENERAL, "Good night!").size() == 2);
}

// A user who writes before the connection is back may not know what they have written on another device meanwhile.
TEST_CASE_FIXTURE(Kitchen, "delivery: what wasn't sent isn't taken for the same words an hour earlier") {
  constexpr const char* SAID = "Welcome to the table. Take any chair.";
  int64_t after_ms = 3'600'000;
  SUBCASE("") {}
  SUBCASE("but the first words of a conversation are found there, though the clock runs ahead") {
    after_ms = 2'000;
  }
  const Snowflake later = discord::model::snowflake_at(format::now_ms() + after_ms);
  drafts::Drafts kept;
  kept[GENERAL].outbox.sent.push_back({.message = {.channel_id = GENERAL, .content = SAID, .nonce = to_string(later)}});
  app::drafts_read(ana.app, *ana.app.state<app::Session>().account, drafts::to_text(kept));
  CHECK(std::ranges::count(shown(GENERAL, SAID), true, &store::Message::failed) == (after_ms > 2'000));
}

TEST_CASE_FIXTURE(Kitchen, "delivery: what is still to be sent stands behind what the service has by now") {
  server.fault(MESSAGES, {.kind = Fault::Stall, .method = "POST"});
  app::send_message(ana.app, GENERAL, "Only crumbs.");
  store::Message later{.id = discord::model::snowflake_at(format::now_ms() + 1000),
                       .channel_id = GENERAL,
                       .author = {.id = server.person("ben").id},
                       .content = "Any left?"};
  store::apply_message_create(ana.app.store(), later);
  const auto& messages = store::history(ana.app.store(), GENERAL)->messages;
  CHECK(messages.back().content == "Only crumbs.");
  CHECK(std::abs(store::written_ms(messages.back()) - format::now_ms()) < 60'000);

  REQUIRE(app::message_refused(ana.app, messages.back().nonce));
  app::show_sent(ana.app, GENERAL);
  CHECK(messages.back().failed);
}

TEST_CASE_FIXTURE(Kitchen, "delivery: what is deleted on its way doesn't arrive") {
  const auto is_there = [&](std::string_view text) {
    server.settle();
    return std::ranges::any_of(server.channel(GENERAL).messages,
                               [&](const json::Value& message) { return message["content"].text() == text; });
  };
  SUBCASE("while its file is uploaded") {
    server.fault("/upload/", {.kind = Fault::Stall});
    app::send_message(ana.app, GENERAL, "wrong", {{"photo.png", std::make_shared<const std::string>("me")}});
    REQUIRE(server.until([&] { return !server.seen("/upload/").empty(); }));
    app::delete_message(ana.app, GENERAL, store::history(ana.app.store(), GENERAL)->messages.back().id);
    server.release();
    CHECK_FALSE(is_there("wrong"));
  }
  SUBCASE("too late: then it is deleted") {
    app::withdraw(ana.app, "77");
    post_message(server.world, server.channel(GENERAL), server.person("ana"),
                 object({{"content", "wrong"}, {"nonce", "77"}}));
    CHECK_FALSE(is_there("wrong"));
  }
}

TEST_CASE_FIXTURE(Kitchen, "delivery: a message that comes while the first page loads is kept") {
  const auto question = store::ask_for_newest(ana.app.store(), RECIPES);
  post_message(server.world, server.channel(RECIPES), server.person("ben"), object({{"content", "just now"}}));
  server.settle();
  store::apply_message_page(ana.app.store(), RECIPES, question, {});
  CHECK(shown(RECIPES, "just now").size() == 1);
}

TEST_CASE_FIXTURE(Kitchen, "delivery: messages that can't be read don't end the history") {
  auto& messages = server.channel(RECIPES).messages;
  for (int i = 0; i < 60; ++i)
    keep_message(server.world, server.channel(RECIPES), server.person("ben"), object({{"content", std::to_string(i)}}));
  SUBCASE("one") {
    messages.back().set("author", nullptr);
    ana.click("recipes");
    CHECK(server.until([&] { return shown(RECIPES, "0").size() == 1; }));
  }
  SUBCASE("all: that is an error") {
    for (json::Value& message : messages) message.set("author", nullptr);
    ana.click("recipes");
    CHECK_FALSE(store::history(ana.app.store(), RECIPES)->load_error.empty());
  }
}

TEST_CASE_FIXTURE(Kitchen, "delivery: a channel behind a home page is not acknowledged") {
  app::open_home_page(ana.app, app::HomePage::MessageRequests);
  post_message(server.world, server.channel(GENERAL), server.person("ben"), object({{"content", "unseen"}}));
  CHECK_FALSE(server.until(
      [&] {
        server.settle();
        return !store::channel_unread(ana.app.store(), GENERAL);
      },
      std::chrono::seconds(2)));
}

TEST_CASE_FIXTURE(Kitchen, "delivery: first messages are never lost") {
  SUBCASE("to two people at once") {
    for (const char* name : {"dan", "eve"}) app::message_user(ana.app, server.person(name).id, {name});
    for (const char* name : {"dan", "eve"}) {
      const Snowflake channel = conversation_with(name);
      CHECK(server.until([&] { return server.channel(channel).messages.size() == 1; }));
    }
  }
  SUBCASE("the message is refused") {
    server.fault("/channels/", {.status = 403, .method = "POST"});
    app::message_user_in_passing(ana.app, server.person("eve").id, "hello");
    const auto copies = shown(conversation_with("eve"), "hello");
    REQUIRE(copies.size() == 1);
    CHECK(copies[0].failed);
  }
  SUBCASE("the conversation is refused") {
    server.fault("/users/@me/channels", {.status = 403});
    app::message_user(ana.app, server.person("eve").id, {"hello"});
    server.settle();
    app::message_user(ana.app, server.person("eve").id);
    CHECK(app::draft(ana.app, conversation_with("eve")).text == "hello");
  }
}

TEST_CASE_FIXTURE(Kitchen, "delivery: a message that came cut isn't offered for editing") {
  for (const size_t length : {size_t(9000), size_t(100)}) {
    const json::Value text = object({{"content", std::string(length, 'x')}});
    post_message(server.world, server.channel(GENERAL), server.person("ana"), text);
    server.settle();
    CHECK(store::can_edit(ana.app.store(), store::history(ana.app.store(), GENERAL)->messages.back()) ==
          (length == 100));
  }
}

TEST_CASE_FIXTURE(Kitchen, "delivery: a scheduled time that has passed leaves the draft") {
  ana.type("later");
  app::draft(ana.app, GENERAL).send_at = format::now_ms() - 1;
  ana.key(Key::Enter);
  CHECK(app::draft(ana.app, GENERAL).text == "later");
}

TEST_CASE_FIXTURE(Kitchen, "delivery: a new nickname reaches the member list") {
  const std::string text = to_text(object({{"user_id", server.person("cleo").id}, {"nick", "Chef"}}));
  REQUIRE(ana.shows("Cleo Marsh"));
  json::Reader update(text);
  store::apply_member_update(ana.app.store(), KITCHEN, update, store::AsOf::now());
  CHECK(ana.shows("Chef"));
}

}
