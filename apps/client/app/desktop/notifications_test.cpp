#include <ostream>

#include <doctest/doctest.h>
#include <fmt/format.h>

#include "app/account/own_status.h"
#include "app/desktop/notifications.h"
#include "base/json/reader.h"
#include "discord/model/flags.h"
#include "discord/model/message_type.h"
#include "local/prefs/notifications.h"
#include "local/prefs/privacy.h"
#include "store/relationships.h"
#include "store/store.h"
#include "testing/signed_in.h"
#include "text/format/time_texts.h"

namespace {

using namespace discord::testing;
using app::App, discord::model::Message;

constexpr Snowflake STRANGER{4242};

struct Mentioned {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  Message message{.id = Snowflake{1},
                  .channel_id = RECIPES,
                  .guild_id = KITCHEN,
                  .author = {.id = STRANGER, .username = "zoe"},
                  .content = "soup",
                  .mention_everyone = true};

  app::Announcement announced() { return app::announcement_of(ana.app, message); }
};

void relate(App& app, int type, bool ignored) {
  const json::Value record = json::object({{"id", STRANGER}, {"type", type}, {"user_ignored", ignored}});
  json::Reader reader(record);
  store::apply_relationship(app.store(), reader, store::AsOf::now());
}

}

TEST_CASE("notifications: who wrote, where, the status and the preferences decide on the sound and the notification") {
  using prefs::Notifications, prefs::StreamerMode;
  const struct {
    const char* when;
    void (*arrange)(App&, Message&);
    bool sounds, shows;
  } cases[]{
      {"as it comes", [](App&, Message&) {}, true, true},
      {"in view", [](App&, Message& message) { message.channel_id = GENERAL; }, false, false},
      {"in view, with that sound alone",
       [](App& app, Message& message) {
         message.channel_id = GENERAL;
         app.state<Notifications>() = {.sound_message = false, .sound_current_channel = true};
       },
       true, false},
      {"open behind another window",
       [](App& app, Message& message) {
         message.channel_id = GENERAL;
         app.ctx().input().focused = false;
       },
       true, true},
      {"my own", [](App& app, Message& message) { message.author = *app.store()->me; }, false, false},
      {"only for me", [](App&, Message& message) { message.flags = discord::model::message_flag::ONLY_FOR_ME; }, false,
       false},
      {"sent silently", [](App&, Message& message) { message.flags = discord::model::message_flag::SILENT; }, false,
       false},
      {"blocked", [](App& app, Message&) { relate(app, 2, false); }, false, false},
      {"ignored", [](App& app, Message&) { relate(app, 1, true); }, false, false},
      {"do not disturb", [](App& app, Message&) { app::set_status(app, "dnd"); }, false, false},
      {"no notifications", [](App& app, Message&) { app.state<Notifications>().desktop_notifications = false; }, true,
       false},
      {"no message sound", [](App& app, Message&) { app.state<Notifications>().sound_message = false; }, false, true},
      {"no sounds", [](App& app, Message&) { app.state<Notifications>().sounds_off = true; }, false, true},
      {"streaming with sounds",
       [](App& app, Message&) { app.state<StreamerMode>() = {.streamer_mode = true, .streamer_no_sounds = false}; },
       true, false},
  };
  for (const auto& [when, arrange, sounds, shows] : cases) {
    INFO(std::string_view(when));
    Mentioned scene;
    arrange(scene.ana.app, scene.message);
    CHECK(scene.announced().sounds == sounds);
    CHECK(scene.announced().shows == shows);
  }
}

TEST_CASE_FIXTURE(Mentioned, "notifications: a server's own default holds until one has chosen for oneself") {
  message.mention_everyone = false;
  server.ask("ana", "PATCH", "/guilds/100", json::object({{"default_message_notifications", 1}}));
  server.settle();
  CHECK_FALSE(announced().shows);
  const json::Value mine = json::object({{"100", json::object({{"message_notifications", 0}})}});
  server.ask("ana", "PATCH", "/users/@me/guilds/settings", json::object({{"guilds", mine}}));
  server.settle();
  CHECK(announced().shows);
}

TEST_CASE_FIXTURE(Mentioned, "notifications: the title says who and where, the text has readable mentions") {
  CHECK(announced().title == "zoe (#recipes, Kitchen Table)");
  message.member = discord::model::PartialMember{.nick = "Chef"};
  CHECK(announced().title == "Chef (#recipes, Kitchen Table)");

  const std::pair<std::string, std::string> texts[]{
      {fmt::format("hi <@!{}>!", ana.app.store()->me->id.value), "hi @ana!"},
      {"<@&102> <@77>", "@Cooks @unknown-user"},
      {"see <#111> <:soup:1234567890123456789>", "see #general :soup:"},
      {fmt::format("at <t:{}:t>", 1'798'600'000), "at " + format::timestamp_tag(1'798'600'000, U't')},
      {"it was ||<@77>||", "it was [SPOILER]"},
      {" \n", "Sent an attachment"},
  };
  for (const auto& [content, shown] : texts) {
    message.content = content;
    CHECK(announced().text == shown);
  }
}

TEST_CASE_FIXTURE(Mentioned, "notifications: what has no text of its own is told in words") {
  using namespace discord::model;
  message.content.clear();
  message.attachments = {{}};
  const std::pair<uint8_t, std::string> events[]{
      {message_type::FRIEND_ACCEPTED, "Accepted your friend request."},
      {message_type::CALL, "zoe started a call."},
      {message_type::JOINED, "zoe joined the server. Say hi! 👋"},
      {message_type::PLAIN, "Sent an attachment"},
  };
  for (const auto& [type, shown] : events) {
    message.type = type;
    CHECK(announced().text == shown);
  }
  message.embeds = {{.description = "Build 7 passed"}};
  CHECK(announced().text == "Build 7 passed");
  message.message_snapshots = {{{.content = "leek soup"}}};
  CHECK(announced().text == "leek soup");
  message.poll = Poll{.question = {.text = "Soup or bread?"}};
  CHECK(announced().text == "Soup or bread?");
}
