#include <doctest/doctest.h>
#include <fmt/format.h>

#include "app/changes.h"
#include "app/dispatches/messages.h"
#include "app/messages/chat_orders.h"
#include "app/messages/drafts.h"
#include "app/messages/history.h"
#include "app/messages/message_actions.h"
#include "app/messages/read_marks.h"
#include "app/messages/send_message.h"
#include "app/navigation.h"
#include "app/people/profiles.h"
#include "app/toasts.h"
#include "backend/commands/messages.h"
#include "backend/commands/relationships.h"
#include "backend/commands/requests.h"
#include "backend/events/requests.h"
#include "backend/events/session.h"
#include "base/json/reader.h"
#include "discord/routes/reactions.h"
#include "discord/testing/edits.h"
#include "store/messages.h"
#include "testing/client.h"
#include "testing/signed_in.h"

using app::Snowflake;
namespace commands = backend::commands;

namespace {

constexpr Snowflake GENERAL{12}, DEV{13};

const discord::model::Message& newest(app::App& app, Snowflake channel) {
  return store::history(app.store(), channel)->messages.back();
}

}

TEST_CASE("a reaction of mine goes away at the second click") {
  testing::Client client;
  client.open_channel(GENERAL);
  const auto& messages = store::history(client.app.store(), GENERAL)->messages;
  const auto welcome =
      std::ranges::find_if(messages, [](const auto& each) { return each.content.starts_with("Welcome"); });
  REQUIRE(welcome != messages.end());
  const Snowflake id = welcome->id;
  const auto sent = [&](std::string name, bool reacts) {
    const auto asked = client.sent<commands::HttpRequest>();
    const auto route = discord::routes::set_own_reaction(GENERAL, id, {.name = std::move(name)}, reacts);
    return asked.method == route.method && asked.path == route.path;
  };
  std::string picked = "👍";
  SUBCASE("in one spelling") {}
  SUBCASE("in the picker's") {
    picked += "\uFE0F";
  }
  app::toggle_reaction(client.app, GENERAL, id, {.name = picked});
  CHECK(sent("👍", false));
  app::toggle_reaction(client.app, GENERAL, id, {.name = "🐙"});
  CHECK(sent("🐙", true));
  app::add_reaction(client.app, GENERAL, id, {.name = "✋\uFE0F"});
  CHECK(sent("✋", true));
}

TEST_CASE("an edit is sent when the text changed; when nothing is left of it the message may go") {
  testing::Client client;
  client.open_channel(DEV);
  const Snowflake id = newest(client.app, DEV).id;
  const auto save = [&](std::string text) {
    app::start_edit(client.app, DEV, id);
    app::draft(client.app, DEV).edits.at(id).text = std::move(text);
    return app::save_edit(client.app, DEV, id);
  };
  CHECK_FALSE(save(newest(client.app, DEV).content));
  CHECK_FALSE(client.has_sent<commands::EditMessage>());
  CHECK_FALSE(save("better"));
  CHECK(client.sent<commands::EditMessage>().content == "better");
  CHECK(save(" ") == id);
}

TEST_CASE("an edit that the service refuses is back in the editor, and can be saved again") {
  using toolkit::Key;
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  const auto& messages = server.channel(discord::testing::GENERAL).messages;
  ana.type("Only crumbs");
  ana.key(Key::Enter);
  ana.key(Key::ArrowUp);
  ana.type(", sorry");
  server.fault("/channels/", {.status = 403, .code = 50013, .method = "PATCH"});
  ana.key(Key::Enter);
  CHECK(ana.shows("Couldn't edit message"));
  CHECK(ana.shows("Only crumbs, sorry"));

  ana.key(Key::ArrowUp);
  ana.key(Key::Enter);
  CHECK(messages.back()["content"].text() == "Only crumbs, sorry");
}

TEST_CASE("a newer edit stays though a slow gateway tells of earlier states after it") {
  testing::Client client;
  client.open_channel(DEV);
  const Snowflake id = newest(client.app, DEV).id;
  const auto& message = newest(client.app, DEV);
  const auto state = [&](std::string_view text, std::string_view edited) {
    return fmt::format(R"({{"id": "{}", "channel_id": "{}", "author": {{"id": "{}"}}, "content": "{}",
                            "timestamp": "{}", "edited_timestamp": {}}})",
                       id.value, DEV.value, message.author.id.value, text, message.timestamp, edited);
  };
  const auto tell = [](auto dispatch, app::App& app, const std::string& text) {
    json::Reader reader = json::lenient(text);
    dispatch(app, reader);
  };
  tell(app::message_updated, client.app, state("second", R"("2027-01-01T12:00:02+00:00")"));
  tell(app::message_created, client.app, state("first", "null"));
  CHECK(newest(client.app, DEV).content == "second");
  tell(app::message_updated, client.app, state("slip", R"("2027-01-01T12:00:01+00:00")"));
  CHECK(newest(client.app, DEV).content == "second");
}

TEST_CASE("what others make of a message after I pinned it and removed its embeds stays when a page is read") {
  testing::Client client;
  client.open_channel(DEV);
  const auto& message = newest(client.app, DEV);
  app::pin_message(client.app, DEV, message.id, true);
  app::suppress_embeds(client.app, DEV, message.id, true);
  const std::string update =
      fmt::format(R"({{"id": "{}", "channel_id": "{}", "pinned": false, "embeds": [{{"title": "soup"}}]}})",
                  message.id.value, DEV.value);
  client.receive(backend::events::Gateway{discord::gateway::Dispatch{"MESSAGE_UPDATE", update}});
  for (int pages = 0; pages < 2; ++pages) {
    app::replace_beneath_changes(client.app, [] {});
    CHECK_FALSE(message.pinned);
    CHECK(message.embeds.size() == 1);
  }
}

TEST_CASE("embeds that the service doesn't remove come back, also after an edit that tells nothing of them") {
  testing::Client client;
  client.open_channel(DEV);
  const auto& message = newest(client.app, DEV);
  store::edit_message(client.app.store(), DEV, message.id, store::AsOf::now())->embeds.emplace_back().title = "soup";
  app::suppress_embeds(client.app, DEV, message.id, true);
  CHECK(message.embeds.empty());
  const std::string update =
      fmt::format(R"({{"id": "{}", "channel_id": "{}", "content": "leek"}})", message.id.value, DEV.value);
  client.receive(backend::events::Gateway{discord::gateway::Dispatch{"MESSAGE_UPDATE", update}});
  CHECK(message.content == "leek");
  client.receive(
      app::events::RequestDone{client.sent<commands::HttpRequest>().key, std::unexpected(base::Error{"closed"})});
  CHECK(message.embeds.size() == 1);
}

TEST_CASE("a vote that the service refuses is taken back") {
  testing::Client client;
  client.open_channel(DEV);
  const Snowflake id{newest(client.app, DEV).id.value + 1};
  store::apply_message_create(client.app.store(), {.id = id, .channel_id = DEV, .poll = discord::model::Poll{}});
  const auto voters = [&] {
    const auto& results = newest(client.app, DEV).poll->results;
    return results && !results->answer_counts.empty() ? results->answer_counts[0].count : 0;
  };
  app::vote(client.app, DEV, id, {1});
  CHECK(voters() == 1);
  client.receive(
      app::events::RequestDone{client.sent<commands::HttpRequest>().key, std::unexpected(base::Error{"closed"})});
  CHECK(voters() == 0);
}

TEST_CASE("a message whose deletion the service blocks is still there") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  const auto posted = discord::testing::post_message(server.world, server.channel(discord::testing::GENERAL),
                                                     server.person("ana"), json::object({{"content", "hunter2"}}));
  server.settle();
  const Snowflake message = discord::testing::id_of(posted["id"]);
  server.fault("/channels/111/messages/" + to_string(message), {.status = 403, .code = 10008, .method = "DELETE"});
  app::delete_message(ana.app, discord::testing::GENERAL, message);
  CHECK(ana.shows("Couldn't delete message"));
  CHECK(ana.shows("hunter2"));
}

TEST_CASE("an archived thread is opened before a reaction or an edit there") {
  using namespace discord::testing;
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  const auto is_archived = [](const auto& each) { return each.second.record["thread_metadata"]["archived"].boolean(); };
  const auto thread = std::ranges::find_if(server.world.channels, is_archived);
  REQUIRE(thread != server.world.channels.end());
  const Snowflake message =
      id_of(post_message(server.world, thread->second, server.person("ana"), json::object({{"content", "rye"}}))["id"]);
  change_channel(server.world, thread->second,
                 json::object({{"thread_metadata", json::object({{"archived", true}, {"locked", false}})}}));
  app::go_to_channel(ana.app, thread->first);
  server.settle();
  REQUIRE(is_archived(*thread));
  SUBCASE("a reaction") {
    app::add_reaction(ana.app, thread->first, message, {.name = "🐙"});
    server.settle();
    CHECK_FALSE(thread->second.messages.back()["reactions"].items().empty());
  }
  SUBCASE("an edit") {
    app::start_edit(ana.app, thread->first, message);
    app::draft(ana.app, thread->first).edits.at(message).text = "wheat";
    app::save_edit(ana.app, thread->first, message);
    server.settle();
    CHECK(thread->second.messages.back()["content"].text() == "wheat");
  }
  CHECK_FALSE(is_archived(*thread));
  CHECK(ana.app.state<app::Toasts>().list.empty());
}

TEST_CASE("embeds go for everyone only at a second click on the same message") {
  testing::Client client;
  for (const uint64_t id : {1, 2, 1}) app::suppress_embeds(client.app, DEV, {id}, false);
  CHECK_FALSE(client.has_sent<commands::HttpRequest>());
  app::suppress_embeds(client.app, DEV, {1}, false);
  CHECK(to_text(*client.sent<commands::HttpRequest>().body) == R"({"flags":4})");
}

TEST_CASE("an unknown thread is fetched and then opened in its server") {
  testing::Client client;
  app::go_to_channel(client.app, {555});
  const std::string key = client.sent<commands::HttpRequest>().key;
  client.receive(backend::events::RequestDone{
      key, json::object({{"id", "555"}, {"type", 11}, {"guild_id", "20"}, {"parent_id", "22"}, {"name", "ideas"}})});
  CHECK(app::place(client.app).channel == Snowflake{555});
  CHECK(app::place(client.app).guild == Snowflake{20});
}

TEST_CASE("the jump to what is unread skips my own messages") {
  testing::Client client;
  client.open_channel(DEV);
  const auto& messages = store::history(client.app.store(), DEV)->messages;
  client.app.state<app::UnreadMarker>() = {messages[1].id, true};
  const Snowflake expected = messages[2].id;
  app::jump_to_unread(client.app);
  CHECK(client.app.state<app::ListOrders>().jump == expected);
}
