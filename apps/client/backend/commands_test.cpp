#include <cstdlib>

#include <doctest/doctest.h>
#include <fmt/format.h>

#include "backend/command_handlers.h"
#include "backend/commands/messages.h"
#include "backend/commands/presence.h"
#include "backend/commands/relationships.h"
#include "backend/commands/requests.h"
#include "backend/commands/servers.h"
#include "backend/commands/session.h"
#include "backend/events/messages.h"
#include "backend/events/relationships.h"
#include "backend/events/requests.h"
#include "backend/events/session.h"
#include "backend/thread_pipe.h"
#include "discord/testing/chat_server.h"

using namespace std::chrono_literals;
using namespace backend;
using discord::model::Snowflake;
using discord::testing::ChatServer, discord::testing::Fault;

namespace {

constexpr Snowflake CHANNEL{111}, MESSAGE{5};

// The network thread with an account of the test server; the test is the interface.
struct Network {
  ChatServer server;
  std::unique_ptr<Link> link = spawn_network_thread(false);

  Network() {
    send(commands::StartSession{.token = server.add_user("ana", "ana"), .session = 1, .server = server.address()});
    next<events::Ready>();
  }

  template <class Command> void send(Command command) { send_command(*link, std::move(command)); }

  // The next event of that type; others are passed over.
  template <class Event> Event next() {
    for (const auto end = std::chrono::steady_clock::now() + 10s; std::chrono::steady_clock::now() < end;) {
      if (const auto event = link->take(1)) {
        if (event->key() == &base::type_key<Event>) return std::move(event->look<Event>());
      } else {
        std::this_thread::sleep_for(1ms);
      }
    }
    FAIL("no such event came");
    return {};
  }

  // "POST /users/…": what came last on that route.
  std::string last(std::string_view route) {
    const auto seen = server.seen(route);
    return seen.empty() ? "" : fmt::format("{} {} {}", seen.back().method, seen.back().path, seen.back().body);
  }
};

}

TEST_CASE_FIXTURE(Network, "what the gateway tells after READY comes after it, though READY takes longer to be read") {
  const auto event = next<events::Gateway>();
  const auto* dispatch = std::get_if<discord::gateway::Dispatch>(&event.report);
  REQUIRE(dispatch);
  CHECK(dispatch->name == "READY_SUPPLEMENTAL");
}

TEST_CASE_FIXTURE(Network, "commands: each asks its route, and a refusal is told in plain words") {
  send(commands::EditMessage{CHANNEL, MESSAGE, "new"});
  CHECK(next<events::EditDone>().error->starts_with("Discord returned 404"));
  CHECK(last("/channels/111/messages/5") == R"(PATCH /channels/111/messages/5 {"content":"new"})");

  send(commands::AddServer{commands::JoinServer{.code = "../users/@me"}, "join"});
  const auto added = next<events::RequestDone>();
  CHECK(added.result.error().text == "The invite is invalid or has expired.");
  CHECK(server.seen("/invites").empty());
}

TEST_CASE_FIXTURE(Network, "commands: acknowledgements go one by one, each with the token of the one before") {
  for (const Snowflake channel : {CHANNEL, Snowflake{112}}) send(commands::AckMessage{channel, MESSAGE});
  send(commands::HttpRequest{.key = "after", .path = "/users/@me/settings"});
  next<events::RequestDone>();
  std::vector<discord::testing::Seen> acks;
  for (int i = 0; i < 1000 && acks.size() < 2; ++i) {
    std::this_thread::sleep_for(2ms);
    acks = server.seen("/channels/11");
  }
  REQUIRE(acks.size() == 2);
  CHECK(acks[0].body == R"({"manual":false,"token":null})");
  CHECK(acks[1].body != acks[0].body);
}

TEST_CASE_FIXTURE(Network, "commands: keyed requests answer once under their key, whatever happens") {
  server.fault("/guilds/100/roles", {.kind = Fault::Status, .status = 500});
  send(commands::HttpRequest{.key = "roles", .path = "/guilds/100/roles"});
  const auto refused = next<events::RequestDone>();
  CHECK(refused.key == "roles");
  CHECK_FALSE(refused.result);

  send(commands::HttpRequestRaw{{.key = "raw", .path = "/nowhere"}});
  const auto raw = next<events::RequestDone>();
  REQUIRE(raw.result);
  CHECK((*raw.result)["status"].integer() == 404);
}

TEST_CASE_FIXTURE(Network, "commands: a message of an account is sent by it, though another runs by then") {
  const std::string ben = server.add_user("ben", "ben");
  server.fault("/channels/111/messages", {.kind = Fault::RateLimit, .seconds = 0.3});
  send(commands::SendMessage{{.channel_id = CHANNEL, .content = "from ana", .nonce = "1"}});
  send(commands::StartSession{.token = ben, .session = 2, .server = server.address()});
  for (int i = 0; i < 2000 && server.seen("/channels/111/messages").size() < 2; ++i) std::this_thread::sleep_for(2ms);
  const auto seen = server.seen("/channels/111/messages");
  REQUIRE(seen.size() == 2);
  const auto login = [](const discord::testing::Seen& request) {
    return net::find_header(request.headers, "Authorization").value_or("");
  };
  CHECK(login(seen[1]) == login(seen[0]));
  CHECK(login(seen[1]) != ben);
}

TEST_CASE_FIXTURE(Network, "the interface hears of no connection before it has the account") {
  send(commands::StartSession{.token = server.add_user("ben", "ben"), .session = 2, .server = server.address()});
  bool has_account = false;
  for (int i = 0; i < 10'000 && !has_account; ++i) {
    const auto event = link->take(2);
    if (!event) std::this_thread::sleep_for(1ms);
    if (!event) continue;
    has_account = event->key() == &base::type_key<events::Ready>;
    if (event->key() != &base::type_key<events::Gateway>) continue;
    CHECK_FALSE(std::holds_alternative<discord::gateway::Connected>(event->look<events::Gateway>().report));
  }
  CHECK(has_account);
}

TEST_CASE_FIXTURE(Network, "a login that was replaced also counts on the gateway's next connection") {
  server.with_world([](discord::testing::World& world) { world.person_by_name("ana")->token = "new"; });
  send(commands::SetToken{"new"});
  send(commands::HttpRequest{.key = "after", .path = "/users/@me/settings"});
  CHECK(next<events::RequestDone>().result);
  server.drop_gateways(4000);
  const auto is_told = [](const discord::gateway::Report& report) {
    return std::holds_alternative<discord::gateway::Connected>(report) ||
           std::holds_alternative<discord::gateway::Rejected>(report);
  };
  auto event = next<events::Gateway>();
  while (!is_told(event.report)) event = next<events::Gateway>();
  CHECK(std::holds_alternative<discord::gateway::Connected>(event.report));
}
