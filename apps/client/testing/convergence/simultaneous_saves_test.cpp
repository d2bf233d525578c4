#include <algorithm>
#include <array>
#include <cstdlib>
#include <random>
#include <regex>
#include <span>

#include <doctest/doctest.h>

#include "app/requests.h"
#include "app/settings/user_settings.h"
#include "app/toasts.h"
#include "discord/model/guild_settings.h"
#include "discord/model/lenient.h"
#include "discord/routes/automod.h"
#include "discord/routes/channel_settings.h"
#include "discord/routes/channels.h"
#include "discord/routes/guild_settings.h"
#include "discord/routes/guilds.h"
#include "discord/routes/roles.h"
#include "discord/testing/edits.h"
#include "testing/made_clock.h"
#include "testing/signed_in.h"
#include "ui/guild_menu/server_moves.h"
#include "ui/server/rights_guard.h"

// Two save the same record at once: neither knows of the other's change when the own one is written.
namespace {

using namespace discord::testing;
using namespace std::chrono_literals;
using app::App, json::Value, testing::Server;
namespace routes = discord::routes;

// What of the server's records is saved, each time by one of two people.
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

void give_right(App& app, const Value& record, uint64_t bits) {
  const auto role = *discord::model::taken<routes::Role>(record);
  routes::RoleEdit edited = routes::edit_of(role);
  edited.permissions.bits |= bits;
  app::request(app, routes::modify_role(KITCHEN, routes::edit_of(role), edited, *ui::server::weigh(app, {}, {})));
}

void save_rights(App& app, const Value& record, bool is_first) {
  give_right(app, record, is_first ? 0b0110 : 0b1000);
}

void save_entry(App& app, const Value&, bool is_first) {
  const routes::PermissionOverwrite before{.id = GUESTS};
  routes::PermissionOverwrite edited = before;
  (is_first ? edited.allow : edited.deny).bits = is_first ? 0b0110 : 0b1000;
  app::request(app, routes::set_overwrite(GENERAL, before, edited, *ui::server::weigh(app, {}, {})));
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

// The first takes #general to the end, the second #pantry to the front.
void move(App& app, const Value&, bool is_first) {
  const auto order =
      is_first ? std::vector{RECIPES, QUESTIONS, PANTRY, GENERAL} : std::vector{PANTRY, GENERAL, RECIPES, QUESTIONS};
  app::request(app, routes::move_channel(KITCHEN, {is_first ? GENERAL : PANTRY, false, TEXT_CHANNELS, order}));
}

constexpr Subject SUBJECTS[] = {
    {"the rights of a role", save_rights, guests},
    {"a channel's entry", save_entry, general},
    {"a forum's tag", save_tag, questions},
    {"a channel's flags", save_flags, questions},
    {"the words of an AutoMod rule", save_words, automod_rule},
    {"a server's features", save_features, kitchen},
    {"the pauses of a server", pause, kitchen},
    {"the order of channels", move, general},
};

enum class Meeting { OneAfterTheOther, AtOnce, AtOnceWithLateGateway, AmidRepetition };

std::string saved(const Subject& subject, Meeting meeting) {
  testing::MadeClock clock;
  Server server;
  testing::SignedIn ana{server, "ana"}, ben{server, "ana"};  // on two devices
  const auto pass = [&](std::chrono::seconds time) {
    for (; time > 0s; time -= 1s) {
      clock.pass(1s);
      server.settle();
    }
  };
  constexpr Fate FATES[] = {Fate::Fine, Fate::LateRequest, Fate::LateRequest, Fate::LostAnswer};
  server.weather = [&](const Seen& seen) { return seen.method == "GET" ? Fate::Fine : FATES[int(meeting)]; };
  const Value before = subject.record(server);
  subject.save(ana.app, before, true);
  server.settle();
  if (meeting == Meeting::AmidRepetition) server.weather = {};
  subject.save(ben.app, before, false);
  server.settle();
  server.weather = {};
  server.gateway.hold(meeting == Meeting::AtOnceWithLateGateway);
  while (server.held_back()) {
    server.release(0);
    server.settle();
  }
  pass(4s);
  server.gateway.hold(false);
  pass(6s);
  std::string result;
  for (const Snowflake channel : {GENERAL, RECIPES, QUESTIONS, PANTRY})
    result += to_text(server.channel(channel).record["position"]) + " ";
  static const std::regex new_ids("\"([0-9]{17,}|[0-9a-f]{32})\"");  // others in each world
  return result + std::regex_replace(to_text(subject.record(server)), new_ids, "id");
}

}

TEST_CASE("of two simultaneous saves of one record none is lost") {
  for (const Subject& subject : SUBJECTS) {
    INFO(std::string(subject.name));
    const std::string both = saved(subject, Meeting::OneAfterTheOther);
    CHECK(saved(subject, Meeting::AtOnce) == both);
    CHECK(saved(subject, Meeting::AtOnceWithLateGateway) == both);
    if (subject.save == move) continue;  // a repeated move counts from where its neighbour has gone meanwhile
    CHECK(saved(subject, Meeting::AmidRepetition) == both);
  }
}

TEST_CASE("who took somebody's change back and can't restore it is told so") {
  testing::MadeClock clock;
  Server server;
  testing::SignedIn ana{server, "ana"}, ben{server, "ana"};
  server.weather = [](const Seen& seen) { return seen.method == "GET" ? Fate::Fine : Fate::LateRequest; };
  const Value before = guests(server);
  give_right(ana.app, before, 1);
  server.settle();
  give_right(ben.app, before, 2);
  server.settle();
  server.weather = {};
  server.fault("/guilds/100/roles/103", {.status = 403, .code = 50013, .method = "GET"});
  server.release();
  clock.pass(1s);
  server.settle();
  const auto toasts = [](testing::SignedIn& person) { return person.app.state<app::Toasts>().list; };
  REQUIRE(toasts(ben).size() == 1);
  CHECK(toasts(ben).front().text.shown().starts_with("Somebody else saved this at the same time"));
  CHECK(toasts(ana).empty());
}

// One to the front, one to the end, one before #recipes.
TEST_CASE("three who move channels at once each find theirs where they put it") {
  const std::pair<Snowflake, std::vector<Snowflake>> MOVES[] = {{PANTRY, {PANTRY, GENERAL, RECIPES, QUESTIONS}},
                                                                {GENERAL, {RECIPES, QUESTIONS, PANTRY, GENERAL}},
                                                                {QUESTIONS, {GENERAL, QUESTIONS, RECIPES, PANTRY}}};
  size_t arrival[] = {0, 1, 2};
  do {
    INFO("arrival " << arrival[0] << arrival[1] << arrival[2]);
    testing::MadeClock clock;
    Server server;
    testing::SignedIn people[] = {{server, "ana"}, {server, "ana"}, {server, "ana"}};
    server.weather = [](const Seen& seen) { return seen.method == "GET" ? Fate::Fine : Fate::LateRequest; };
    for (const size_t who : arrival) {
      const auto& [channel, order] = MOVES[who];
      app::request(people[who].app, routes::move_channel(KITCHEN, {channel, false, TEXT_CHANNELS, order}));
      server.settle();
    }
    for (int second = 0; second < 20; ++second) {
      server.release();
      clock.pass(1s);
      server.settle();
    }
    std::vector<Snowflake> order{GENERAL, RECIPES, QUESTIONS, PANTRY};
    std::ranges::sort(order, {}, [&](Snowflake id) { return *server.channel(id).record["position"].whole(); });
    CHECK(order == std::vector{PANTRY, QUESTIONS, RECIPES, GENERAL});
  } while (std::ranges::next_permutation(arrival).found);
}

// ana takes #recipes out of a category while ben puts #pantry beside it there.
TEST_CASE("a channel stays where it was put in another category, though somebody orders those that it has left") {
  for (const bool is_ana_first : {true, false}) {
    INFO("ana is first: " << is_ana_first);
    testing::MadeClock clock;
    Server server;
    const auto add = [&](const char* name, int type, int position, Value parent) {
      return add_channel(server.world, server.guild(KITCHEN),
                         json::object({{"name", name}, {"type", type}, {"position", position}, {"parent_id", parent}}))
          .id;
    };
    const Snowflake market = add("Market", 4, 9, {}), fish = add("fish", 0, 0, market),
                    bread = add("bread", 0, 1, market), salt = add("salt", 0, 2, market),
                    herbs = add("herbs", 0, 3, market);
    testing::SignedIn ana{server, "ana"}, ben{server, "ana"};
    server.weather = [](const Seen& seen) { return seen.method == "GET" ? Fate::Fine : Fate::LateRequest; };
    const auto ana_moves = [&] {
      const std::vector order{fish, bread, salt, RECIPES, herbs};
      app::request(ana.app, routes::move_channel(KITCHEN, {RECIPES, false, market, order}));
      server.settle();
    };
    const auto ben_moves = [&] {
      const std::vector order{GENERAL, RECIPES, PANTRY, QUESTIONS};
      app::request(ben.app, routes::move_channel(KITCHEN, {PANTRY, false, TEXT_CHANNELS, order}));
      server.settle();
    };
    is_ana_first ? (ana_moves(), ben_moves()) : (ben_moves(), ana_moves());
    for (int second = 0; second < 20; ++second) {
      server.release();
      clock.pass(1s);
      server.settle();
    }
    const auto order_in = [&](Snowflake category) {
      std::vector<std::pair<int64_t, Snowflake>> order;
      for (const auto& [id, channel] : server.world.channels)
        if (id_of(channel.record["parent_id"]) == category && !channel.record.has("thread_metadata"))
          order.emplace_back(*channel.record["position"].whole(), id);
      std::ranges::sort(order);
      std::vector<Snowflake> ids;
      for (const auto& [position, id] : order) ids.push_back(id);
      return ids;
    };
    CHECK(order_in(market) == std::vector{fish, bread, salt, RECIPES, herbs});
    CHECK(order_in(TEXT_CHANNELS) == std::vector{GENERAL, PANTRY, QUESTIONS});
  }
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
  ui::guild_menu::move_server(desk.app, guilds[0], Placement::Top);  // the first one saves the whole order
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

// SAVES=5000 makes a long run. It may find a rare loss: where somebody else wrote just the same before, the gateway's
// words don't say which of the two was the own save.
TEST_CASE("in whatever order the requests of three people arrive, each right that they give is given") {
  constexpr int STEPS = 40;
  const char* wanted = std::getenv("SAVES");
  testing::MadeClock clock;
  Server server;
  testing::SignedIn people[] = {{server, "ana"}, {server, "ana"}, {server, "ana"}};
  for (int time = 0; time < (wanted ? std::atoi(wanted) : 30); ++time) {
    INFO("time " << time);
    std::mt19937 numbers(unsigned(time) + 1);
    change_role(server.world, server.guild(KITCHEN), GUESTS, json::object({{"permissions", "0"}}));
    server.settle();
    server.weather = [&](const Seen& seen) {
      if (!seen.path.contains("/roles/")) return Fate::Fine;
      constexpr Fate FATES[] = {Fate::Fine, Fate::LateRequest, Fate::LateAnswer, Fate::LateRequest, Fate::LostAnswer};
      return FATES[numbers() % std::size(FATES)];
    };
    uint64_t right = 1;
    for (testing::SignedIn& person : people) give_right(person.app, guests(server), right <<= 1);
    for (int step = 0; step < STEPS; ++step) {
      const unsigned what = numbers() % 8;
      if (what == 1) server.gateway.hold(!server.gateway.is_held());
      if (what == 2) clock.pass(1s);
      if (what > 2 && server.held_back()) server.release(numbers() % server.held_back());
      server.settle();
    }
    server.weather = {};
    server.gateway.hold(false);
    for (int second = 0; second < 20; ++second) {
      server.release();
      clock.pass(1s);
      server.settle();
    }
    CHECK(guests(server)["permissions"].text() == "14");
  }
}
