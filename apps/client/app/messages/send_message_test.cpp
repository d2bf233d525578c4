#include <doctest/doctest.h>

#include "app/messages/chat_orders.h"
#include "app/messages/drafts.h"
#include "app/messages/message_actions.h"
#include "app/messages/outgoing_emoji.h"
#include "app/messages/outgoing_mentions.h"
#include "app/messages/send_message.h"
#include "app/navigation.h"
#include "app/toasts.h"
#include "backend/commands/messages.h"
#include "backend/commands/requests.h"
#include "backend/events/messages.h"
#include "backend/events/requests.h"
#include "backend/events/session.h"
#include "base/json/parse.h"
#include "base/json/reader.h"
#include "base/json/writer.h"
#include "demo/data/messages.h"
#include "demo/data/people.h"
#include "store/guilds.h"
#include "store/messages.h"
#include "testing/client.h"

using app::Snowflake;
namespace commands = backend::commands;
namespace events = backend::events;

namespace {

constexpr Snowflake GENERAL{12}, DEV{13}, PEBBLES_DM{30};

const std::vector<discord::model::Message>& messages(app::App& app, Snowflake channel) {
  return store::history(app.store(), channel)->messages;
}

void answer_with_conversation(testing::Client& client) {
  client.receive(events::RequestDone{
      client.sent<commands::HttpRequest>().key,
      json::object({{"id", "4004"}, {"type", 1}, {"recipients", json::list({demo::build_user(demo::BOT)})}})});
}

}

TEST_CASE("a sent message shows at once and gives way to the service's own") {
  testing::Client client;
  client.open_channel(DEV);
  const size_t before = messages(client.app, DEV).size();
  app::send_message(client.app, DEV, "hello");
  const auto sent = client.sent<commands::SendMessage>().message;
  REQUIRE(messages(client.app, DEV).size() == before + 1);
  CHECK(messages(client.app, DEV).back().pending);

  json::Value confirmed =
      demo::build_message({sent.message_reference ? 0 : app::make_nonce().value}, DEV, demo::ME, "hello");
  confirmed.set("nonce", sent.nonce);
  client.receive(events::Gateway{discord::gateway::Dispatch{"MESSAGE_CREATE", to_text(confirmed)}});
  REQUIRE(messages(client.app, DEV).size() == before + 1);
  CHECK_FALSE(messages(client.app, DEV).back().pending);
}

TEST_CASE("a message that couldn't be sent stays, marked, and says why") {
  testing::Client client;
  client.open_channel(DEV);
  app::send_message(client.app, DEV, "hello");
  client.receive(events::SendFailed{DEV, client.sent<commands::SendMessage>().message.nonce, "no room"});
  CHECK(messages(client.app, DEV).back().failed);
  CHECK(client.app.state<app::Toasts>().list.back().error);
}

TEST_CASE("a reply goes out with its message, but not in another channel; blank texts stay here") {
  testing::Client client;
  client.open_channel(DEV);
  const Snowflake replied = messages(client.app, DEV).front().id;
  app::start_reply(client.app, DEV, replied);
  app::draft(client.app, DEV).reply.mention = false;
  app::send_message(client.app, DEV, "yes");
  const auto sent = client.sent<commands::SendMessage>().message;
  REQUIRE(sent.message_reference);
  CHECK(sent.message_reference->message_id == replied);
  CHECK(sent.message_reference->guild_id == demo::LOUNGE);
  CHECK_FALSE(sent.allowed_mentions->replied_user);
  CHECK(messages(client.app, DEV).back().referenced_message);

  app::start_reply(client.app, DEV, replied);
  app::send_message(client.app, GENERAL, "elsewhere");
  CHECK_FALSE(client.sent<commands::SendMessage>().message.message_reference);
  client.forget_sent();
  app::send_message(client.app, DEV, " \n\t ");
  CHECK_FALSE(client.has_sent<commands::SendMessage>());
}

TEST_CASE("a reply that couldn't be sent is still one, without a ping, when its user writes on") {
  testing::Client client;
  client.open_channel(DEV);
  const Snowflake replied = messages(client.app, DEV).front().id;
  app::draft(client.app, DEV).reply = {replied, false};
  app::send_message(client.app, DEV, "yes");
  client.receive(events::SendFailed{DEV, client.sent<commands::SendMessage>().message.nonce, "no room"});
  app::start_edit(client.app, DEV, messages(client.app, DEV).back().id);
  const auto& reply = app::draft(client.app, DEV).reply;
  CHECK(reply.message == replied);
  CHECK_FALSE(reply.mention);
}

TEST_CASE("the first words to somebody wait until the conversation is made") {
  testing::Client client;
  app::message_user(client.app, demo::BOT, {"hi"});
  CHECK(client.sent<commands::HttpRequest>().body == json::object({{"recipients", json::list({demo::BOT})}}));
  answer_with_conversation(client);
  CHECK(client.sent<commands::SendMessage>().message.channel_id == Snowflake{4004});

  app::message_user(client.app, demo::PEBBLE, {"hey"});
  CHECK(client.sent<commands::SendMessage>().message.channel_id == PEBBLES_DM);
}

TEST_CASE("words in passing reach somebody, and the user stays in the channel") {
  testing::Client client;
  client.open_channel(GENERAL);
  app::message_user_in_passing(client.app, demo::PEBBLE, "hey");
  CHECK(client.sent<commands::SendMessage>().message.channel_id == PEBBLES_DM);

  app::message_user_in_passing(client.app, demo::BOT, "hi");
  answer_with_conversation(client);
  CHECK(client.sent<commands::SendMessage>().message.channel_id == Snowflake{4004});
  CHECK(app::place(client.app).channel == GENERAL);
}

TEST_CASE("typed mentions become the service's, whole names only and never in code") {
  testing::Client client;
  client.open_channel(GENERAL);
  constexpr struct {
    const char *typed, *sent;
  } CASES[] = {
      {"see #General, please", "see <#12>, please"},
      {"a#general", "a#general"},
      {"` #general`", "` #general`"},
      {"geht`s #general", "geht`s <#12>"},
      {"`` #general", "`` <#12>"},
      {"#general-chat", "#general-chat"},
      {"#general#gifs #gifs", "<#12>#gifs <#17>"},
      {"#Hangout", "#Hangout"},
      {"@pebble#0004-bob", "<@1001>-bob"},
      {"@pebble", "@pebble"},
      {"@octopus!", "<@&17>!"},
      {"@HERE @everyone @", "@here @everyone @"},
  };
  for (const auto& [typed, sent] : CASES) CHECK(app::resolve_mentions(client.app.store(), GENERAL, typed) == sent);
  CHECK(app::resolve_mentions(client.app.store(), PEBBLES_DM, "#general @everyone") == "#general @everyone");
}

TEST_CASE("typed shortcodes become emoji, a server's own first") {
  testing::Client client;
  const json::Value guild = json::object(
      {{"id", demo::LOUNGE},
       {"emojis", *json::parse(R"([{"id": "77", "name": "fire"}, {"id": "78", "name": "tada", "animated": true}])")}});
  json::Reader update(guild);
  store::apply_guild_update(client.app.store(), update, store::AsOf::now());
  constexpr struct {
    Snowflake channel;
    const char *typed, *sent;
  } CASES[] = {
      {GENERAL, "hot :fire: :thumbsup:", "hot <:fire:77> 👍"},
      {PEBBLES_DM, ":fire:", "🔥"},
      {GENERAL, ":tada:", "🎉"},  // those that move are for Nitro
      {GENERAL, "`:fire:` 10:30:20 :nonsense:", "`:fire:` 10:30:20 :nonsense:"},
      {GENERAL, "<a:fire:77> :", "<a:fire:77> :"},
  };
  for (const auto& [channel, typed, sent] : CASES)
    CHECK(app::replace_shortcodes(client.app.store(), channel, typed, 0) == sent);
  CHECK(app::replace_shortcodes(client.app.store(), GENERAL, ":thumbsup:", 3) == "👍🏽");
}
