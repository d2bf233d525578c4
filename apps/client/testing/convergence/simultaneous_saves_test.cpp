#include <algorithm>
#include <array>
#include <regex>
#include <span>

#include <doctest/doctest.h>

#include "app/requests.h"
#include "app/settings/user_settings.h"
#include "base/text/encodings.h"
#include "discord/model/guild_settings.h"
#include "discord/model/lenient.h"
#include "discord/routes/automod.h"
#include "discord/routes/channel_settings.h"
#include "discord/routes/guild_settings.h"
#include "discord/routes/guilds.h"
#include "discord/routes/roles.h"
#include "discord/settings_proto/fields.h"
#include "discord/settings_proto/settings.h"
#include "discord/testing/edits.h"
#include "store/guilds.h"
#include "testing/made_clock.h"
#include "testing/signed_in.h"
#include "ui/guild_menu/server_moves.h"
#include "ui/server/rights_guard.h"

namespace {

using namespace discord::testing;
using namespace std::chrono_literals;
using app::App, json::Value, testing::Server;
namespace routes = discord::routes;

// A record of the server that two people save at the same time.
struct Subject {
  const char* name;
  void (*save)(App&, const Value& record, bool is_first);
  const Value& (*record)(Server&);
};

const Value& guests(Server& server) {
  return server.guild(KITCHEN).roles.at(GUESTS);
}
const Value& general(Server& server) {
  return server.channel(GENERAL).record;
}
const Value& questions(Server& server) {
  return server.channel(QUESTIONS).record;
}
const Value& automod_rule(Server& server) {
  return server.guild(KITCHEN).collections.at("auto_moderation_rules").front();
}
const Value& kitchen(Server& server) {
  return server.guild(KITCHEN).record;
}

void change_rights(App& app, uint64_t before, uint64_t after) {
  const routes::RoleEdit seen{.id = GUESTS, .permissions = {before}}, edited{.id = GUESTS, .permissions = {after}};
  app::request(app, routes::modify_role(KITCHEN, seen, edited, *ui::server::check_rights(app, {}, {})));
}

void save_rights(App& app, const Value& record, bool is_first) {
  const uint64_t before = discord::model::taken<routes::Role>(record)->permissions.bits;
  change_rights(app, before, before | (is_first ? 0b0110 : 0b1000));
}

void save_entry(App& app, const Value&, bool is_first) {
  const routes::PermissionOverwrite before{.id = GUESTS};
  routes::PermissionOverwrite edited = before;
  (is_first ? edited.allow : edited.deny).bits = is_first ? 0b0110 : 0b1000;
  app::request(app, routes::set_overwrite(GENERAL, before, edited, *ui::server::check_rights(app, {}, {})));
}

void save_tag(App& app, const Value& record, bool is_first) {
  const auto before = routes::edit_of(*discord::model::taken<routes::ForumTag>(record["available_tags"].items()[0]));
  routes::ForumTagEdit edited = before;
  is_first ? void(edited.name = "Bread") : void(edited.moderated = !edited.moderated);
  app::request(app, routes::change_forum_tag(QUESTIONS, before, edited));
}

void save_flags(App& app, const Value& record, bool is_first) {
  const auto before = routes::edit_of(*discord::model::taken<routes::Channel>(record));
  routes::ChannelEdit edited = before;
  edited.flags ^= is_first ? 0b1'0000 : 0b10;
  app::request(app, routes::modify_channel(QUESTIONS, before, edited));
}

void save_words(App& app, const Value& record, bool is_first) {
  const auto before = *discord::model::taken<routes::AutoModRule>(record);
  routes::AutoModRule edited = before;
  edited.keywords.push_back(is_first ? "ketchup" : "crisps");
  app::request(app, routes::change_automod_rule(KITCHEN, before, edited));
}

void save_features(App& app, const Value& record, bool is_first) {
  const auto before = *discord::model::taken<routes::GuildSettings>(record);
  routes::GuildSettings edited = before;
  edited.features.push_back(is_first ? "INVITES_DISABLED" : "RAID_ALERTS_DISABLED");
  app::request(app, routes::change_guild(KITCHEN, before, edited));
}

void pause(App& app, const Value&, bool is_first) {
  constexpr const char* END = "2040-01-01T00:00:00+00:00";
  routes::IncidentActions actions;
  (is_first ? actions.pause_invites_until : actions.pause_dms_until) = END;
  app::request(app, routes::take_incident_actions(KITCHEN, actions));
}

constexpr Subject SUBJECTS[] = {
    {"the rights of a role", save_rights, guests},
    {"a channel's entry", save_entry, general},
    {"a forum's tag", save_tag, questions},
    {"a channel's flags", save_flags, questions},
    {"the words of an AutoMod rule", save_words, automod_rule},
    {"a server's features", save_features, kitchen},
    {"the pauses of a server", pause, kitchen},
};

std::string saved(const Subject& subject, Fate first) {
  testing::MadeClock clock;
  Server server;
  testing::SignedIn ana{server, "ana"}, ben{server, "ana"};  // on two devices
  server.weather = [first](const Seen& seen) { return seen.method == "GET" ? Fate::Fine : first; };
  const Value before = subject.record(server);
  subject.save(ana.app, before, true);
  server.settle();
  server.weather = {};
  subject.save(ben.app, before, false);
  server.settle();
  for (int second = 0; second < 10; ++second) {
    clock.pass(1s);
    server.settle();
  }
  static const std::regex new_ids("\"([0-9]{17,}|[0-9a-f]{32})\"");  // they differ from run to run
  return std::regex_replace(to_text(subject.record(server)), new_ids, "id");
}

}

TEST_CASE("a save whose answer was lost is repeated on top of what somebody else has saved since") {
  for (const Subject& subject : SUBJECTS) {
    INFO(std::string(subject.name));
    CHECK(saved(subject, Fate::LostAnswer) == saved(subject, Fate::Fine));
  }
}

// Both fetch the role before the other has saved it. The first one has given ADMINISTRATOR by mistake.
TEST_CASE("of two saves at once the last one stands, and nobody gives a right again that its giver has taken back") {
  constexpr uint64_t ADMINISTRATOR = 8, INVITE = 1;
  testing::MadeClock clock;
  Server server;
  testing::SignedIn ana{server, "ana"}, ben{server, "ana"};
  change_role(server.world, server.guild(KITCHEN), GUESTS, json::object({{"permissions", "0"}}));
  server.settle();
  server.weather = [](const Seen& seen) { return seen.method == "GET" ? Fate::Fine : Fate::LateRequest; };
  change_rights(ana.app, 0, ADMINISTRATOR);
  server.settle();
  change_rights(ben.app, 0, INVITE);
  server.settle();
  server.weather = {};
  server.gateway.hold(true);
  while (server.held_back()) {
    server.release(0);
    server.settle();
  }
  change_rights(ana.app, ADMINISTRATOR, 0);
  server.settle();
  server.gateway.hold(false);
  for (int second = 0; second < 10; ++second) {
    clock.pass(1s);
    server.settle();
  }
  CHECK(guests(server)["permissions"].text() == "1");
  for (testing::SignedIn* device : {&ana, &ben})
    CHECK(store::role(device->app.store(), KITCHEN, GUESTS)->permissions.bits == INVITE);
}

TEST_CASE("two devices that change the account's settings at once each keep theirs") {
  using ui::guild_menu::Placement;
  testing::MadeClock clock;
  Server server;
  const Snowflake ana = server.person("ana").id;
  std::vector<Snowflake> guilds;
  for (const char* name : {"Baths", "Cellar", "Attic"}) {
    Guild& guild = add_guild(server.world, json::object({{"name", name}, {"owner_id", ana}}));
    add_member(server.world, guild, ana);
    guilds.push_back(guild.id);
  }
  testing::SignedIn desk{server, "ana"}, sofa{server, "ana"};
  ui::guild_menu::move_server(desk.app, guilds[0], Placement::Top);  // the first move saves the whole order
  server.settle();
  server.weather = [](const Seen& seen) { return seen.method == "GET" ? Fate::Fine : Fate::LateRequest; };
  ui::guild_menu::move_server(desk.app, guilds[0], Placement::End);
  app::set_spoiler_mode(desk.app, app::SpoilerMode::Always);
  server.settle();
  ui::guild_menu::move_server(sofa.app, guilds[2], Placement::End);
  ui::guild_menu::move_server(sofa.app, KITCHEN, Placement::Top);
  server.settle();
  for (int second = 0; second < 20; ++second) {
    server.release();
    clock.pass(1s);
    server.settle();
  }
  for (testing::SignedIn* device : {&desk, &sofa}) {
    const auto& order = device->app.store()->guild_order;
    REQUIRE(order.size() == 5);
    CHECK(order[0] == KITCHEN);
    CHECK(std::ranges::is_permutation(std::span(order).last(2), std::array{guilds[0], guilds[2]}));
    CHECK(device->app.state<app::SpoilerMode>() == app::SpoilerMode::Always);
  }
}

TEST_CASE("saves of one record go in their order, each over what the one before it has left") {
  testing::MadeClock clock;
  Server server;
  testing::SignedIn ana{server, "ana"};
  const auto pass = [&](int seconds) {
    for (; seconds > 0; --seconds) {
      clock.pass(1s);
      server.settle();
    }
  };
  server.weather = [](const Seen&) { return Fate::LateAnswer; };
  SUBCASE("the rights of a role") {
    change_role(server.world, server.guild(KITCHEN), GUESTS, json::object({{"permissions", "8"}}));
    change_rights(ana.app, 0b0000, 0b0010);
    change_rights(ana.app, 0b0010, 0b0111);
    pass(1);
    server.weather = {};
    server.release();
    pass(5);
    CHECK(guests(server)["permissions"].text() == "15");
  }
  SUBCASE("a channel takes over its category's permissions, and then loses one") {
    const auto category = *discord::model::taken<routes::Channel>(server.channel(TEXT_CHANNELS).record);
    const auto checked = *ui::server::check_rights(ana.app, {}, {});
    app::request(ana.app, routes::sync_overwrites(GENERAL, category, checked));
    routes::PermissionOverwrite denied{.id = KITCHEN};
    denied.deny.bits = 0x800;
    app::request(ana.app, routes::set_overwrite(GENERAL, {.id = KITCHEN}, denied, checked));
    pass(1);
    server.weather = {};
    server.release();
    pass(5);
    REQUIRE(general(server)["permission_overwrites"].items().size() == 1);
    CHECK(general(server)["permission_overwrites"].items()[0]["deny"].text() == "2048");
  }
}

TEST_CASE("a page that answers in the service's place doesn't count as an empty record") {
  namespace settings_proto = discord::settings_proto;
  const std::pair<int, std::string> answers[] = {{200, "<html>"}, {404, "<html>"}, {404, "404: Not Found"}};
  for (const auto& [status, message] : answers) {
    INFO(status, " ", message);
    testing::MadeClock clock;
    Server server;
    const auto with_folder = settings_proto::UserSettings::from_parts(
        {{.id = 7, .guild_ids = {KITCHEN, WORKSHOP}, .name = "Food"}}, "online", {});
    std::string& saved = server.person("ana").settings[1];
    saved = text::base64(settings_proto::encode_fields(with_folder.fields));
    testing::SignedIn ana{server, "ana"};
    server.fault("/users/@me/settings-proto/1", {.status = status, .message = message, .method = "GET"});
    ui::guild_menu::move_server(ana.app, KITCHEN, ui::guild_menu::Placement::End);
    for (int second = 0; second < 5; ++second) {
      clock.pass(1s);
      server.settle();
    }
    const auto folders = settings_proto::decode_user_settings_base64(saved)->guild_folders;
    CHECK(std::ranges::count(folders, "Food", &settings_proto::GuildFolder::name) == 1);
  }
}
