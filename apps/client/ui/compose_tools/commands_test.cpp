#include <doctest/doctest.h>
#include <fmt/format.h>

#include "app/account/account_switch.h"
#include "app/account/session.h"
#include "app/messages/drafts.h"
#include "app/navigation.h"
#include "base/json/parse.h"
#include "discord/routes/interactions.h"
#include "discord/testing/edits.h"
#include "testing/signed_in.h"
#include "ui/compose_tools/command_panel.h"
#include "ui/compose_tools/command_suggestions.h"
#include "ui/compose_tools/commands.h"
#include "ui/compose_tools/option_values.h"

namespace ui::compose_tools {
namespace {

using discord::testing::GENERAL;

struct Kitchen {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};

  Kitchen() { server.settle(); }
  std::string& draft() { return app::draft(ana.app, GENERAL).text; }
  std::string last_message() { return std::string(server.channel(GENERAL).messages.back()["content"].text()); }
  void enter(std::string_view text) {
    ana.type(text);
    ana.key(Key::Enter);
  }
};

TEST_CASE("what is typed into an option is checked and converted by its type") {
  struct Row {
    uint8_t type;
    std::string_view typed, sent;
  };
  using namespace option_type;
  constexpr Row ROWS[] = {
      {INTEGER, " +12 ", "12"},
      {INTEGER, "+-1", "n needs a whole number."},
      {INTEGER, "9223372036854775808", "n needs a whole number."},
      {NUMBER, "2.5e-1", "0.25"},
      {NUMBER, "inf", "n needs a number."},
      {BOOLEAN, "false", "false"},
      {BOOLEAN, "", "false"},
      {USER, "<@!42>", R"("42")"},
      {MENTIONABLE, "@PLINDOR BOT", R"("1004")"},
      {USER, "nobody", "Couldn't find a user called nobody."},
      {TEXT, "5", "5"},
      {TEXT, "6", R"("6")"},
      {TEXT, "  ", "Fill in n first."},
  };
  testing::Client client;
  client.open_channel(Snowflake{12});
  for (const auto& [type, typed, sent] : ROWS) {
    CAPTURE(typed);
    const CommandOption option{.type = type, .name = "n", .required = true, .choices = {{"five", 5}}};
    const auto value = option_value(client.app.store(), Snowflake{12}, option, typed);
    CHECK((value ? to_text(**value) : value.error().text) == sent);
  }
}

TEST_CASE("a connected account has commands; a platform's other names show only when typed") {
  const json::Value accounts =
      *json::parse(R"([{"type": "twitter", "id": "1", "name": "ana"}, {"type": "spotify", "id": "2", "name": "a"},
                       {"type": "two words", "name": "ana"}, {"type": "steam", "name": " "}])");
  const auto found = [&](std::string_view query, const Playlists& playlists = {}) {
    std::string names;
    for (const CommandEntry& entry : connection_commands(accounts, playlists))
      if (command_matches_query(entry, query)) names += command_display_name(*entry.command);
    return names;
  };
  CHECK(found("username") == "/twitter username/spotify username");
  CHECK(found("x u") == "/x username");
  CHECK(found("playlist") == "/spotify playlist");
  CHECK(found("playlist", Playlists(*json::parse(R"([["Mix", "https://a.example"], ["odd"]])"))) ==
        "/spotify playlist Mix");
}

TEST_CASE_FIXTURE(Kitchen, "a built-in command runs by keyboard alone, and typing goes on afterwards") {
  enter("/spoi");
  ana.key(Key::Enter);
  CHECK(ana.shows("Fill in message first."));
  enter(" the butler ");
  CHECK(last_message() == "||the butler||");
  enter("/me");
  enter("waves");
  CHECK(last_message() == "_waves_");
  enter("/shrug");
  ana.key(Key::Enter);
  CHECK(last_message() == "¯\\_(ツ)_/¯");
  enter("/usr/bin is a folder");
  CHECK(last_message() == "/usr/bin is a folder");
}

TEST_CASE_FIXTURE(Kitchen, "a command typed in one go with its words is run, not posted") {
  enter("/spoiler the butler did it");
  CHECK(last_message() == "||the butler did it||");
  enter("/shrug oh well");
  CHECK(last_message() == "oh well ¯\\_(ツ)_/¯");
  enter("/timer 12");
  REQUIRE(is_command_panel_open(ana.app, GENERAL));
  ana.key(Key::Enter);
  CHECK(last_message() == "Noted: timer minutes=12");
  enter("/pantry list flour");
  ana.key(Key::Enter);
  CHECK(last_message() == "Noted: pantry list");
  CHECK(draft() == "flour");
}

TEST_CASE_FIXTURE(Kitchen, "the picker filters by application, wraps around, and stays away after Escape") {
  ana.click("Apps");
  CHECK(draft() == "/");
  CHECK(ana.shows("/pantry shelf add"));
  ana.click("Built-in");
  CHECK_FALSE(ana.shows("/pantry shelf add"));
  ana.key(Key::ArrowUp);
  ana.key(Key::Tab);
  CHECK(ana.shows("— Marks your message as a spoiler."));
  ana.key(Key::Escape);
  CHECK_FALSE(is_command_panel_open(ana.app, GENERAL));

  ana.type("/ste");
  ana.key(Key::Escape);
  CHECK_FALSE(command_picker_rect(ana.app));
  ana.type("am u");
  ana.click("/steam username");
  CHECK(draft() == "ana_bakes");
}

TEST_CASE_FIXTURE(Kitchen, "a bot's command sends its options, and keeps them through a refusal") {
  enter("/timer");
  ana.type("12");
  ana.click("What it sounds like");
  ana.click("Whistle");
  ana.click("repeat");
  server.fault("/interactions", {.status = 400, .message = "No"});
  ana.click("Send");
  REQUIRE(is_command_panel_open(ana.app, GENERAL));
  ana.key(Key::Enter);
  CHECK(last_message() == R"(Noted: timer minutes=12 sound="whistle" repeat=true)");
  CHECK_FALSE(is_command_panel_open(ana.app, GENERAL));
}

TEST_CASE_FIXTURE(Kitchen, "a command waits in its channel with what was filled in, and takes words typed beside it") {
  enter("/timer");
  ana.click("recipes");
  CHECK_FALSE(ana.shows("minutes*"));
  ana.type("a message");
  ana.click("general");
  ana.click("repeat");
  ana.type("12");
  ana.click("recipes");
  ana.click("general");
  ana.key(Key::Enter);
  CHECK(last_message() == "Noted: timer minutes=12 repeat=true");
}

TEST_CASE_FIXTURE(Kitchen,
                  "half a command waits for its user when the service ends their login, and goes when they log out") {
  const discord::testing::Person& person = server.person("ana");
  const auto sign_in = [&] {
    app::login_with_token(ana.app, person.token, server.world.address);
    server.settle();
    app::open_channel(ana.app, GENERAL);
    server.settle();
  };
  enter("/timer");
  ana.type("12");
  app::session_ended(ana.app, "a test");
  server.settle();
  sign_in();
  CHECK(ana.shows("minutes*"));
  app::log_out(ana.app);
  server.settle();
  sign_in();
  CHECK_FALSE(ana.shows("minutes*"));
}

TEST_CASE_FIXTURE(Kitchen, "a command refused to somebody who writes again is filled in when it is chosen again") {
  enter("/timer");
  ana.type("12");
  server.fault("/interactions", {.status = 400});
  server.weather = [](const auto&) { return discord::testing::Fate::LateAnswer; };
  ana.key(Key::Enter);
  server.weather = {};
  std::string written, rest;
  SUBCASE("a message") {
    ana.type("what now");
    written = "what now";
  }
  SUBCASE("the next message after one") {
    enter("what now");
    written = rest = "and then";
  }
  SUBCASE("another command") {
    enter("/pantry shelf add");
    ana.type("salt");
    written = R"(Noted: pantry shelf add item="salt")";
  }
  server.release();
  server.settle();
  ana.type(rest);
  ana.key(Key::Enter);
  CHECK(last_message() == written);
  enter("/timer");
  ana.key(Key::Enter);
  CHECK(last_message() == "Noted: timer minutes=12");
}

TEST_CASE_FIXTURE(Kitchen, "a command that its application doesn't answer comes back with what was typed") {
  enter("/timer");
  ana.type("12");
  server.fault("/interactions", {.status = 204});
  ana.key(Key::Enter);
  REQUIRE_FALSE(is_command_panel_open(ana.app, GENERAL));
  const json::Value asked = *json::parse(server.seen("/interactions").back().body);
  server.world.tell(server.person("ana").id, "INTERACTION_FAILURE",
                    json::object({{"id", "7"}, {"nonce", asked["nonce"]}, {"reason_code", 2}}));
  CHECK(ana.shows("The application did not respond."));
  REQUIRE(is_command_panel_open(ana.app, GENERAL));
  ana.key(Key::Enter);
  CHECK(last_message() == "Noted: timer minutes=12");
}

TEST_CASE_FIXTURE(Kitchen, "a command isn't reported as failed if only the reply to its request was lost") {
  server.weather = [&](const discord::testing::Seen& seen) {
    return seen.path == "/interactions" ? discord::testing::Fate::LostAnswer : discord::testing::Fate::Fine;
  };
  enter("/timer");
  ana.type("12");
  SUBCASE("after the gateway has reported it") {}
  SUBCASE("before the gateway reports it") {
    server.gateway.hold(true);
  }
  ana.key(Key::Enter);
  server.release();
  server.settle();
  CHECK_FALSE(is_command_panel_open(ana.app, GENERAL));
  server.gateway.hold(false);
  server.settle();
  CHECK(last_message() == "Noted: timer minutes=12");
  CHECK_FALSE(is_command_panel_open(ana.app, GENERAL));
  CHECK_FALSE(ana.shows("Couldn't run the command: couldn't reach Discord"));
}

TEST_CASE_FIXTURE(Kitchen, "a command that never reached the service comes back") {
  server.weather = [&](const discord::testing::Seen& seen) {
    return seen.path == "/interactions" ? discord::testing::Fate::LostRequest : discord::testing::Fate::Fine;
  };
  enter("/timer");
  SUBCASE("once the gateway has caught up") {}
  SUBCASE("at once if the connection was lost before") {
    ana.app.state<app::Session>().connection = app::Connection::Disconnected;
    server.gateway.hold(true);
  }
  enter("12");
  CHECK(ana.shows("Couldn't run the command: couldn't reach Discord"));
  CHECK(is_command_panel_open(ana.app, GENERAL));
}

TEST_CASE_FIXTURE(Kitchen, "a name in a command means the one person in this server who has that name") {
  using discord::testing::KITCHEN, discord::testing::WORKSHOP;
  const auto join = [&](Snowflake guild, std::string_view id, std::string_view username, std::string_view nick) {
    const json::Value user = json::object({{"id", id}, {"username", username}, {"discriminator", "0"}});
    const json::Value member = json::object({{"user", user}, {"nick", nick}, {"roles", json::list()}});
    server.world.tell(server.person("ana").id, "GUILD_MEMBERS_CHUNK",
                      json::object({{"guild_id", guild}, {"members", json::list({member})}}));
    server.settle();
  };
  const auto cook_called = [&](std::string_view name) {
    enter("/timer");
    ana.type("12");
    ana.click("cook");
    enter(name);
    const bool is_refused = is_command_panel_open(ana.app, GENERAL);
    if (is_refused) ana.key(Key::Escape);
    return is_refused ? "nobody" : last_message();
  };
  join(WORKSHOP, "70001", "alex", "");
  CHECK(cook_called("alex") == R"(Noted: timer minutes=12 cook="70001")");
  join(KITCHEN, "70002", "benny77", "Alex");
  CHECK(cook_called("alex") == R"(Noted: timer minutes=12 cook="70002")");
  join(KITCHEN, "70003", "other", "alex");
  CHECK(cook_called("Alex") == "nobody");
  CHECK(cook_called("@Benny77") == R"(Noted: timer minutes=12 cook="70002")");
  join(KITCHEN, "70004", "dan", "Zoë");
  CHECK(cook_called("zoe") == R"(Noted: timer minutes=12 cook="70004")");
  join(KITCHEN, "70005", "zoe", "");
  CHECK(cook_called("zoe") == "nobody");
  CHECK(cook_called("@zoe") == R"(Noted: timer minutes=12 cook="70005")");
}

TEST_CASE_FIXTURE(Kitchen, "a command is offered to those who have the rights for it") {
  testing::SignedIn ben{server, "ben"};
  for (testing::SignedIn* person : {&ana, &ben}) {
    person->type("/e");
    CHECK(person->shows("/evict") == (person == &ana));
  }
}

TEST_CASE("a server's rule for a whole application comes before the rights that its commands ask for") {
  const auto needed = [](std::string_view rules) {
    const std::string text = fmt::format(
        R"({{"applications": [{{"id": "7", "name": "Mop", "permissions": {}}}],
             "application_commands": [{{"application_id": "7", "name": "ban", "default_member_permissions": "4"}}]}})",
        rules);
    json::Reader reader(text);
    discord::model::CommandIndex index;
    REQUIRE(read(reader, index));
    return index.commands.at(0)->needed.bits;
  };
  CHECK(needed("null") == 4);
  CHECK(needed(R"({"user": true})") == 0);
  CHECK(needed(R"({"roles": {"8": true}})") == 0);
  CHECK(needed(R"({"roles": {"8": false}})") == 4);
}

TEST_CASE_FIXTURE(Kitchen, "Enter is kept for a command that is still being loaded") {
  server.weather = [](const auto&) { return discord::testing::Fate::LateAnswer; };
  SUBCASE("alone") {
    enter("/timer");
  }
  SUBCASE("with its words") {
    enter("/timer 12");
  }
  CHECK_FALSE(is_command_panel_open(ana.app, GENERAL));
  server.weather = {};
  server.release();
  server.settle();
  CHECK(is_command_panel_open(ana.app, GENERAL));
}

TEST_CASE_FIXTURE(Kitchen, "words typed behind a command that is still being loaded aren't glued to it") {
  server.weather = [](const auto&) { return discord::testing::Fate::LateAnswer; };
  enter("/timer");
  ana.type("12");
  CHECK(draft() == "/timer 12");
  server.weather = {};
  server.release();
  server.settle();
  ana.key(Key::Enter);
  CHECK(is_command_panel_open(ana.app, GENERAL));
}

TEST_CASE_FIXTURE(Kitchen, "Escape takes back the Enter for a command that is still being loaded") {
  const std::string before = last_message();
  server.weather = [](const auto&) { return discord::testing::Fate::LateAnswer; };
  enter("/soup");
  ana.key(Key::Escape);
  server.weather = {};
  server.release();
  server.settle();
  CHECK(last_message() == before);
  CHECK(draft() == "/soup");
}

TEST_CASE_FIXTURE(Kitchen, "a new bot's commands are there once the gateway has told of them") {
  constexpr const char* INDEX = "/guilds/100/application-command-index";
  ana.type("/ti");
  REQUIRE(server.seen(INDEX).size() == 1);
  const json::Value server_id = json::object({{"guild_id", discord::testing::KITCHEN}});
  server.world.tell(server.person("ana").id, "GUILD_APPLICATION_COMMAND_INDEX_UPDATE", server_id);
  server.settle();
  CHECK(server.seen(INDEX).size() == 2);
}

TEST_CASE("a translated command is called by its own name") {
  const auto index = json::parse(R"({"applications": [], "application_commands": [{"id": "1", "application_id": "8",
    "name": "geburtstag", "name_default": "birthday", "version": "1"}]})")
                         ->as<CommandIndex>();
  const auto route = discord::routes::run_command({.channel = {5}, .application = {8}}, *index->commands.at(0), {});
  CHECK((*route.body)["data"]["name"].text() == "birthday");
}

TEST_CASE("a command may be typed in capital letters, even if those take fewer bytes") {
  testing::Client client;
  client.open_channel(Snowflake{12});
  std::string text = "/Ⱥ ";
  const DraftField field{client.app.ctx(), toolkit::Id::of("box"), text};
  run_typed_command(client.app, Snowflake{12}, field);  // asks for the commands
  client.answer("application-command-index", *json::parse(R"({"applications": [], "application_commands": [
    {"id": "1", "application_id": "8", "name": "ⱥ", "version": "1"}]})"));
  run_typed_command(client.app, Snowflake{12}, field);
  CHECK(text.empty());
}

TEST_CASE_FIXTURE(Kitchen, "an index that fails is told when nothing else matches") {
  server.fault("/guilds/100/application-command-index", {.status = 403, .message = "No"});
  ana.type("/timer");
  const auto texts = ana.screen.texts();
  CHECK(std::ranges::any_of(texts, [](const auto& text) { return text.text.starts_with("Couldn't load commands: "); }));
}

TEST_CASE_FIXTURE(Kitchen, "a chip in a bot's profile begins its command") {
  enter("/pantry");
  ana.key(Key::Enter);
  CHECK(last_message() == "Noted: pantry list");
  enter("/pantry shelf add");
  CHECK(is_command_panel_open(ana.app, GENERAL));
  ana.key(Key::Escape);
  ana.click("Sous Chef");
  ana.click("/timer");
  ana.key(Key::Enter);
  CHECK(ana.shows("minutes*"));
}

}
}
