#include <doctest/doctest.h>

#include "app/messages/drafts.h"
#include "app/navigation.h"
#include "backend/commands/requests.h"
#include "discord/testing/audit.h"
#include "discord/testing/edits.h"
#include "discord/testing/permissions.h"
#include "discord/testing/voice_states.h"
#include "store/members.h"
#include "store/users.h"
#include "testing/client.h"
#include "testing/service_ahead.h"
#include "testing/signed_in.h"
#include "ui/context_menu/context_menu.h"
#include "ui/moderation/dialogs.h"
#include "ui/moderation/member_menu.h"
#include "ui/widgets/names.h"

namespace ui::moderation {
namespace {

constexpr Snowflake LOUNGE{10}, PEBBLE{1001}, ME{1000};

// The demo's own server, of which I am the owner.
struct Office {
  testing::Client client;
  std::function<void(Context&)> draw = [this](Context& ctx) {
    context_menu::draw(client.app, ctx);
    draw_dialogs(client.app, ctx);
  };

  void open_menu(Snowflake user) {
    member_menu::open(client.app, {LOUNGE, *store::user(client.app.store(), user)}, {200, 20});
    client.screen.frames(3, draw);
  }
  void click(std::string_view label) {
    client.screen.click(label, draw);
    client.screen.frames(2, draw);
  }
};

}

TEST_CASE("one's own menu holds nothing against oneself") {
  Office office;
  office.open_menu(ME);
  CHECK(office.client.screen.find("Change Nickname"));
  for (const char* label : {"Message", "Add Note", "Block"}) CHECK_FALSE(office.client.screen.find(label));
  CHECK_FALSE(office.client.screen.find("Kick You"));
}

TEST_CASE("a mention goes behind the draft, after a space") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  const Snowflake ben = server.person("ben").id;
  ana.type("hi");
  ana.key(Key::Home);
  member_menu::open(ana.app, {discord::testing::KITCHEN, {.id = ben, .username = "ben"}}, {200, 20});
  server.settle();
  ana.click("Mention");
  CHECK(app::draft(ana.app, discord::testing::GENERAL).text == "hi <@" + to_string(ben) + "> ");
}

TEST_CASE("who chooses to add a note can write it at once") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  const Snowflake ben = server.person("ben").id;
  member_menu::open(ana.app, {discord::testing::KITCHEN, {.id = ben, .username = "ben"}}, {200, 20});
  server.settle();
  ana.click("Add Note");
  ana.type("Likes rye.");
  ana.key(Key::Escape);
  CHECK(server.person("ana").documents["notes"][to_string(ben)].text() == "Likes rye.");
}

TEST_CASE("a ban needs a reason, which stands in the server's log in English") {
  Office office;
  office.open_menu(PEBBLE);
  office.click("Ban Pebble");
  office.client.forget_sent();
  office.click("Ban");
  CHECK(office.client.screen.painted("Ban reason must be provided"));
  CHECK_FALSE(office.client.asked("/bans/"));

  office.click("Breaking server rules");
  CHECK_FALSE(office.client.screen.painted("Ban reason must be provided"));
  office.click("Ban");
  const auto ban = office.client.asked("/guilds/10/bans/1001");
  CHECK(ban->reason == "Breaking server rules");
  CHECK(ban->body == json::object({{"delete_message_seconds", 3600}}));  // as the dialog says
}

TEST_CASE("a member is timed out, let off, refused a role and kicked") {
  using discord::testing::KITCHEN;
  testing::Server server;
  testing::SignedIn ana{server, "ana"}, timed_out{server, "ben"};
  const Snowflake ben = server.person("ben").id;
  app::open_channel(timed_out.app, discord::testing::GENERAL);
  const auto choose = [&](std::string_view row) {
    member_menu::open(ana.app, {KITCHEN, {.id = ben, .username = "ben"}}, {200, 20});
    server.settle();
    ana.click(row);
  };

  choose("Timeout ben");
  ana.type("burnt the soup");
  ana.click("1 hour");
  ana.click("Timeout");
  CHECK(server.guild(KITCHEN).collections[discord::testing::AUDIT_LOG].back()["reason"].text() == "burnt the soup");
  CHECK(ana.shows("ben timed out"));
  CHECK(timed_out.shows("You are timed out until"));
  choose("Remove timeout from ben");
  CHECK_FALSE(store::is_timed_out(ana.app.store(), KITCHEN, ben));
  CHECK(timed_out.shows("Message #general"));

  choose("Roles");
  server.fault("/guilds/100/members/", {.status = 403, .code = 50013});
  ana.click("Guests");
  CHECK(ana.shows("Couldn't give that role"));
  CHECK(store::member(ana.app.store(), KITCHEN, ben)->roles.empty());

  choose("Kick ben");
  ana.click("Kick");
  CHECK(ana.shows("Kicked ben"));
  CHECK_FALSE(server.guild(KITCHEN).members.contains(ben));
}

TEST_CASE("bans and timeouts go by the service's clock, though this computer's is two hours behind") {
  using namespace discord::testing;
  using namespace std::chrono_literals;
  testing::Server server;
  testing::SignedIn ana{server, "ana"}, ben{server, "ben"};
  post_message(server.world, server.channel(GENERAL), server.person("eve"), json::object({{"content", "Old soup"}}));
  const auto choose = [&](std::string_view row, std::string name) {
    member_menu::open(ana.app, {KITCHEN, {.id = server.person(name).id, .username = name}}, {200, 20});
    server.settle();
    ana.click(row);
  };
  const testing::ServiceAhead ahead(2h);
  choose("Ban eve", "eve");
  ana.click("Breaking server rules");
  ana.click("Ban");  // also deletes what she has written in the last hour
  CHECK(ana.shows("Old soup"));

  choose("Timeout ben", "ben");
  ana.click("1 hour");
  ana.click("Timeout");
  CHECK(ben.shows("You are timed out until"));
  const json::Value& member = server.guild(KITCHEN).members[server.person("ben").id];
  CHECK(member["communication_disabled_until"].text() > timestamp(3 * 3600 - 30));
  const testing::ServiceAhead later(4h);
  CHECK(ben.shows("Message #general"));
}

TEST_CASE("a member's menu offers what the user's rights allow, and nothing else") {
  using namespace discord::testing;
  constexpr std::pair<Permission, const char*> ENTRIES[] = {
      {KICK_MEMBERS, "Kick ben"},        {BAN_MEMBERS, "Ban ben"},      {MODERATE_MEMBERS, "Timeout ben"},
      {MANAGE_ROLES, "Roles"},           {MUTE_MEMBERS, "Server Mute"}, {MANAGE_NICKNAMES, "Change Nickname"},
      {DEAFEN_MEMBERS, "Server Deafen"}, {MOVE_MEMBERS, "Disconnect"}};
  ::testing::Server server;
  ::testing::SignedIn cleo{server, "cleo"};
  const Snowflake ben = server.person("ben").id;
  join_voice(server.world, server.channel(discord::testing::LOUNGE), ben);
  for (const auto& [right, own] : ENTRIES) {
    CAPTURE(std::string(own));
    server.ask("ana", "PATCH", "/guilds/100/roles/101", json::object({{"permissions", permission_bits({right})}}));
    member_menu::open(cleo.app, {KITCHEN, {.id = ben, .username = "ben"}}, {200, 20});
    server.settle();
    for (const auto& [_, entry] : ENTRIES) {
      CAPTURE(std::string(entry));
      CHECK((cleo.screen.find(entry) != nullptr) == (entry == own));
    }
    cleo.key(Key::Escape);
  }
}

TEST_CASE("a refused kick keeps its dialog and the typed reason") {
  using discord::testing::KITCHEN;
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  const Snowflake ben = server.person("ben").id;
  ask_to_kick(ana.app, {KITCHEN, {.id = ben, .username = "ben"}});
  server.settle();
  ana.type("burnt the soup");
  server.fault("/guilds/100/members/", {.status = 403, .code = 50013});
  ana.click("Kick");
  CHECK(ana.shows("Couldn't kick them"));
  CHECK(ana.shows("burnt the soup"));

  ana.click("Kick");
  CHECK_FALSE(server.guild(KITCHEN).members.contains(ben));
  ana.screen.advance(1);  // a closed dialog fades
  CHECK_FALSE(ana.shows("Kick ben from Server"));
}

TEST_CASE("who goes while one is about to act against them types no more, and the dialog closes") {
  using discord::testing::GENERAL, discord::testing::KITCHEN;
  testing::Server server;
  testing::SignedIn ana{server, "ana"}, going{server, "ben"};
  const Snowflake ben = server.person("ben").id;
  server.ask("ben", "POST", "/channels/" + to_string(GENERAL) + "/typing");
  server.settle();
  REQUIRE(ana.shows("is typing"));
  ask_to_time_out(ana.app, {KITCHEN, {.id = ben, .username = "ben"}});
  server.ask("ana", "DELETE", "/guilds/100/members/" + to_string(ben));
  server.settle();
  CHECK_FALSE(ana.shows("is typing"));
  ana.click("Timeout");
  CHECK(ana.shows("Couldn't time them out"));
  ana.screen.advance(1);  // a closed dialog fades
  CHECK_FALSE(ana.shows("Timeout ben"));
}

TEST_CASE("who was kicked by somebody else has no roles here any more, and can only be banned") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  const Snowflake ben = server.person("ben").id, kitchen = discord::testing::KITCHEN;
  server.ask("ana", "PUT", "/guilds/100/members/" + to_string(ben) + "/roles/102");
  server.settle();
  REQUIRE(store::member(ana.app.store(), kitchen, ben));
  server.ask("ana", "DELETE", "/guilds/100/members/" + to_string(ben));
  server.settle();
  CHECK_FALSE(store::member(ana.app.store(), kitchen, ben));

  // The menu still opens from the messages of a member who has left.
  member_menu::open(ana.app, {kitchen, {.id = ben, .username = "ben"}}, {200, 20});
  server.settle();
  CHECK(ana.shows("Ban ben"));
  for (const char* label : {"Kick ben", "Timeout ben", "Roles", "Change Nickname"}) CHECK_FALSE(ana.shows(label));
}

TEST_CASE("a nickname of spaces takes the old one away") {
  Office office;
  office.open_menu(ME);
  office.click("Change Nickname");
  office.client.screen.type("  ");
  office.click("Save");
  const auto sent = office.client.sent<backend::commands::HttpRequest>();
  CHECK(sent.path == "/guilds/10/members/@me");
  CHECK(to_text(*sent.body) == R"({"nick":null})");
}

}
