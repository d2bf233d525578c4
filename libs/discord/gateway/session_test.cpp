#include <doctest/doctest.h>
#include <fmt/format.h>

#include "base/json/parse.h"
#include "base/text/strings.h"
#include "discord/api/server.h"
#include "discord/gateway/protocol.h"
#include "discord/gateway/session.h"
#include "discord/testing/chat_server.h"
#include "net/runtime.h"
#include "net/websocket.h"
#include "net/websocket_frames.h"

using namespace std::chrono_literals;
using namespace discord;
using namespace discord::gateway;
using testing::Fault;

namespace {

std::string name_of(const Report& report) {
  struct Named {
    std::string operator()(const Connecting&) const { return "connecting"; }
    std::string operator()(const Connected&) const { return "connected"; }
    std::string operator()(const Disconnected& said) const { return "disconnected: " + said.reason; }
    std::string operator()(const Rejected&) const { return "rejected"; }
    std::string operator()(const Fatal& said) const { return "fatal: " + said.text; }
    std::string operator()(const TokenReplaced&) const { return "token"; }
    std::string operator()(const PresenceRefused&) const { return "presence refused"; }
    std::string operator()(const Dispatch& dispatch) const { return dispatch.name; }
  };
  return std::visit(Named(), report);
}

// An account's session, which runs beside the test's own steps.
struct Client {
  explicit Client(std::string token) {
    Start start{.token = std::move(token),
                .presence = json::object({{"status", "online"}, {"activities", json::list()}}),
                .report = [reports = reports](Report report) mutable { reports.push(std::move(report)); },
                .time_to_connect = 300ms,
                .time_to_greet = 300ms,
                .time_to_answer = 300ms};
    job = net::start(run(session, std::move(start)));
  }

  // Waits for the next report of that name, and returns it. The others are kept in `seen`.
  net::Task<Report> next(std::string name) {
    seen.clear();
    while (true) {
      auto report = co_await net::within(10s, reports.pop());
      REQUIRE_MESSAGE(report, "waited for " << name << ", saw " << fmt::format("{}", fmt::join(seen, ", ")));
      seen.push_back(name_of(*report));
      if (seen.back() == name || seen.back().starts_with(name + ":")) co_return std::move(*report);
    }
  }

  Session session;
  net::Queue<Report> reports;
  std::vector<std::string> seen;
  net::Job job;
};

// Plays the service, message by message.
struct Script {
  Script() { server::set_base_url(fmt::format("http://127.0.0.1:{}", listener.port())); }

  // Accepts the next connection, and returns the "d" of its IDENTIFY or RESUME.
  net::Task<json::Value> greet() {
    const net::Connection connection = co_await listener.accept();
    std::string received;
    std::optional<net::Head> head;
    while (!(head = net::take_head(received))) co_await connection.read(received);
    socket = accept_websocket(connection, head->headers, received);
    socket->send(R"({"op": 10, "d": {"heartbeat_interval": 41250}})");
    co_return co_await hear();
  }
  void tell(std::string_view name, int number, std::string_view data = "{}") {
    socket->send(fmt::format(R"({{"op": 0, "t": "{}", "s": {}, "d": {}}})", name, number, data));
  }
  net::Task<json::Value> hear() {
    while (true) {
      const auto message = co_await socket->receive();
      REQUIRE(message);
      const json::Value payload = *json::parse(message->bytes);
      if (payload["op"].integer() != OP_HEARTBEAT) co_return payload["d"];
    }
  }

  net::Listener listener;
  std::optional<net::WebSocket> socket;
};

struct Fixture {
  Fixture() { server::set_base_url(server.address()); }

  void say(std::string_view text) { server.dispatch(token, "MESSAGE_CREATE", json::object({{"content", text}})); }

  testing::ChatServer server;
  std::string token = server.add_user("ana", "ana");
};

}

TEST_CASE_FIXTURE(Fixture, "a session hears everything once, whatever cuts its connections") {
  struct Cut {
    const char* what;
    std::optional<uint16_t> code;
  };
  const auto main = [&]() -> net::Task<> {
    Client client(token);
    co_await client.next("READY_SUPPLEMENTAL");
    CHECK(client.seen == std::vector<std::string>{"connecting", "connected", "READY", "READY_SUPPLEMENTAL"});
    int number = 0;
    for (const auto& [what, code] : {Cut{"cut", {}}, {"closed for resuming", 4000}, {"closed", 1001}}) {
      INFO(std::string(what));
      server.drop_gateways(code);
      say(fmt::format("{}", ++number));  // while nobody listens
      const Report missed = co_await client.next("MESSAGE_CREATE");
      CHECK(std::get<Dispatch>(missed).data.contains(fmt::format("\"{}\"", number)));
      if (client.seen.back() == "MESSAGE_CREATE") co_await client.next("connected");
      CHECK(std::ranges::find(client.seen, "READY") == client.seen.end());
    }
    client.session.end();
    co_await net::sleep(50ms);
    say("late");
    co_await net::sleep(50ms);
    CHECK_FALSE(co_await net::within(10ms, client.reports.pop()));
  };
  net::run_loop(main());
}

TEST_CASE_FIXTURE(Fixture, "whoever ends the session is offline at once, and whoever is cut off may come back") {
  const auto main = [&]() -> net::Task<> {
    const auto is_seen = [&] {
      bool is_online = false;
      server.with_world([&](testing::World& world) {
        is_online = world.person_by_token(token)->presence["status"].text() == "online";
      });
      return is_online;
    };
    for (const bool says_goodbye : {true, false}) {
      Client client(token);
      co_await client.next("READY");
      if (says_goodbye) {
        const auto errand = std::make_shared<bool>();
        client.session.end(errand);
        for (int i = 0; i < 100 && errand.use_count() > 1; ++i) co_await net::sleep(5ms);
        CHECK(errand.use_count() == 1);
      } else {
        client.job = {};
        co_await net::sleep(50ms);
      }
      CHECK(is_seen() == !says_goodbye);
    }
  };
  net::run_loop(main());
}

TEST_CASE_FIXTURE(Fixture, "a connection that fails at any step is told and made again") {
  struct Case {
    Fault fault;
    std::string reason;
  };
  const Case cases[] = {
      {{.status = 502}, "couldn't reach Discord (the server answered \"HTTP/1.1 502 -\")"},
      {{.kind = Fault::Stall}, "couldn't reach Discord (no answer)"},
      {{.kind = Fault::Cut, .after = 20}, "couldn't reach Discord (the connection was cut)"},
      {{.kind = Fault::Stall, .after = 129}, "Discord accepts the connection but says nothing"},
      {{.kind = Fault::Cut, .after = 140}, "the connection was cut"},
      {{.kind = Fault::Cut, .after = 400}, "the connection was cut"},
      {{.kind = Fault::Garble, .after = 129}, "the server sent a broken frame"},
  };
  const auto main = [&]() -> net::Task<> {
    for (const auto& [fault, reason] : cases) {
      CAPTURE(reason);
      server.fault("/gateway", fault);
      Client client(token);
      const Report report = co_await client.next("disconnected");
      CHECK_MESSAGE(std::get<Disconnected>(report).reason.starts_with(reason), std::get<Disconnected>(report).reason);
      co_await client.next("READY");
    }
    server.fault("/gateway", {.kind = Fault::Slow});
    Client patient(token);
    co_await patient.next("READY");
    CHECK(patient.seen == std::vector<std::string>{"connecting", "connected", "READY"});
  };
  net::run_loop(main());
}

TEST_CASE_FIXTURE(Fixture, "a server that falls silent is left for a new connection") {
  server.set_heartbeat(1s);
  const auto main = [&]() -> net::Task<> {
    server.fault("/gateway", {.kind = Fault::Stall, .after = 400});
    Client client(token);
    const Report report = co_await client.next("disconnected");
    CHECK(std::get<Disconnected>(report).reason == "Discord doesn't answer any more");
    co_await client.next("connected");
  };
  net::run_loop(main());
}

TEST_CASE_FIXTURE(Fixture, "who waits for an answer needn't wait for the next heartbeat to find the server gone") {
  const auto main = [&]() -> net::Task<> {
    server.fault("/gateway", {.kind = Fault::Stall, .after = 9000});
    Client client(token);
    co_await client.next("READY_SUPPLEMENTAL");
    client.session.check();
    CHECK_FALSE(co_await net::within(600ms, client.reports.pop()));

    for (int i = 0; i < 200; ++i) say(text::random_hex(64));  // whose end never comes
    co_await net::sleep(100ms);
    client.session.check();
    co_await client.next("disconnected: Discord doesn't answer any more");
    co_await client.next("connected");
  };
  net::run_loop(main());
}

TEST_CASE_FIXTURE(Fixture, "a question that was lost with its connection is asked again on the next") {
  const auto main = [&]() -> net::Task<> {
    Client client(token);
    co_await client.next("READY_SUPPLEMENTAL");
    server.drop_gateways({});
    client.session.send(json::object({{"op", 8}, {"d", json::object({{"guild_id", "100"}, {"nonce", "lost"}})}}));
    co_await client.next("GUILD_MEMBERS_CHUNK");
  };
  net::run_loop(main());
}

TEST_CASE_FIXTURE(Fixture, "who waits for what was said by now hears so behind it, on the next connection if need be") {
  const auto main = [&]() -> net::Task<> {
    Client client(token);
    co_await client.next("READY_SUPPLEMENTAL");
    for (const bool is_cut : {false, false, true}) {
      if (is_cut) server.drop_gateways({});
      say("before");
      client.session.when_caught_up([reports = client.reports]() mutable { reports.push(Fatal{"caught up"}); });
      co_await client.next("fatal");
      CHECK(std::ranges::count(client.seen, "MESSAGE_CREATE") == 1);
    }
  };
  net::run_loop(main());
}

TEST_CASE("of many commands, the service gets only as many as it allows") {
  const auto main = []() -> net::Task<> {
    Script service;
    Client client("token");
    co_await service.greet();
    service.tell("READY", 1, R"({"session_id": "one", "user": {}})");
    co_await client.next("connected");
    for (int i = 0; i < 200; ++i) client.session.send(json::object({{"op", int(OP_VOICE_STATE)}, {"d", i}}));
    int heard = 0;
    const auto listen = [&]() -> net::Task<bool> {
      for (;; ++heard) co_await service.hear();
    };
    co_await net::within(500ms, listen());
    CHECK(heard > 0);
    CHECK(heard < 120);
  };
  net::run_loop(main());
}

TEST_CASE_FIXTURE(Fixture, "a refused login and a final close end the session") {
  const auto main = [&]() -> net::Task<> {
    Client stranger("wrong");
    co_await stranger.next("rejected");
    Client client(token);
    co_await client.next("READY");
    server.drop_gateways(4014);
    co_await client.next("fatal: Discord closed the connection (4014)");
  };
  net::run_loop(main());
}

TEST_CASE_FIXTURE(Fixture, "a restarted server gives a new session, and commands get their answers") {
  const auto main = [&]() -> net::Task<> {
    Client client(token);
    client.session.send(json::object({{"op", 8}, {"d", json::object({{"guild_id", "100"}, {"nonce", "early"}})}}));
    co_await client.next("READY");
    server.restart(50ms);
    co_await client.next("READY");
    client.session.send(json::object({{"op", 8}, {"d", json::object({{"guild_id", "100"}, {"nonce", "asked"}})}}));
    const Report chunk = co_await client.next("GUILD_MEMBERS_CHUNK");
    CHECK(std::get<Dispatch>(chunk).data.contains("asked"));

    Client other(server.add_user("ben", "ben"));
    co_await other.next("READY");
    client.session.set_presence(json::object({{"status", "idle"}, {"activities", json::list()}}));
    while (true) {
      const Report presence = co_await other.next("PRESENCE_UPDATE");
      if (std::get<Dispatch>(presence).data.contains("idle")) break;
    }
  };
  net::run_loop(main());
}

TEST_CASE("whatever number RESUMED has, the session goes on, and the next time from the last thing that it was told") {
  const auto main = []() -> net::Task<> {
    Script service;
    Client client("token");
    co_await service.greet();
    service.tell("READY", 1, R"({"session_id": "one", "user": {}})");
    service.tell("MESSAGE_CREATE", 5);
    co_await client.next("MESSAGE_CREATE");
    for (const int number : {5, 3}) {
      INFO("RESUMED has " << number);
      service.socket->close(4000);
      CHECK((co_await service.greet())["seq"].integer() == 5);
      service.tell("RESUMED", number);
      co_await client.next("connected");
    }
    service.tell("MESSAGE_CREATE", 5);  // the old message, after an old RESUMED
    service.tell("MESSAGE_DELETE", 6);
    co_await client.next("MESSAGE_DELETE");
    CHECK(client.seen == std::vector<std::string>{"MESSAGE_DELETE"});
  };
  net::run_loop(main());
}

TEST_CASE("a READY without the account's own user can't be read") {
  const auto main = []() -> net::Task<> {
    for (const char* ready : {R"({"session_id": "one"})", R"({"session_id": "one", "user": null})"}) {
      Script service;
      Client client("token");
      co_await service.greet();
      service.tell("READY", 1, ready);
      co_await client.next("disconnected: Discord's answer can't be read");
    }
  };
  net::run_loop(main());
}

TEST_CASE("a status that the service can't read ends two connections, and no third") {
  const auto main = []() -> net::Task<> {
    Script service;
    Client client("token");
    const auto busy_with = [](const char* text) {
      const json::Value custom = json::object({{"type", 4u}, {"state", text}});
      return json::object({{"status", "dnd"}, {"activities", json::list({custom})}});
    };
    const json::Value busy = busy_with("unreadable");
    co_await service.greet();
    service.tell("READY", 1, R"({"session_id": "one", "user": {}})");
    for (const bool is_second : {false, true}) {
      co_await client.next("connected");
      client.session.set_presence(busy);
      CHECK(co_await service.hear() == busy);
      service.socket->close(4002);
      if (is_second) co_await client.next("presence refused");
      co_await service.greet();
      if (!is_second) {  // the service may have forgotten the session, and take the same status unread in the greeting
        service.socket->send(R"({"op": 9, "d": false})");
        CHECK((co_await service.greet())["presence"] == busy);
        service.socket->send(R"({"op": 1})");
        service.socket->send(R"({"op": 11})");
      }
      service.tell(is_second ? "RESUMED" : "READY", 2, R"({"session_id": "two", "user": {}})");
    }
    const json::Value plain = json::object({{"status", "dnd"}, {"activities", json::list()}});
    CHECK(co_await service.hear() == plain);
    client.session.set_presence(busy);
    CHECK(co_await service.hear() == plain);
    client.session.set_presence(busy_with("readable"));
    CHECK(co_await service.hear() == busy_with("readable"));
  };
  net::run_loop(main());
}

TEST_CASE("a game that the service can't read isn't told for ever, though the custom status beside it was blamed") {
  const auto main = []() -> net::Task<> {
    Script service;
    Client client("token");
    const json::Value game = json::object({{"type", 0u}, {"name", "unreadable"}});
    const json::Value custom = json::object({{"type", 4u}, {"state", "readable"}});
    const auto busy_with = [](std::vector<json::Value> activities) {
      return json::object({{"status", "dnd"}, {"activities", std::move(activities)}});
    };
    co_await service.greet();
    service.tell("READY", 1, R"({"session_id": "one", "user": {}})");
    co_await client.next("connected");
    for (int refusals = 0; refusals < 4; ++refusals) {
      client.session.set_presence(refusals < 2 ? busy_with({custom, game}) : busy_with({game}));
      CHECK((co_await service.hear())["activities"].items().size() == (refusals < 2 ? 2 : 1));
      service.socket->close(4002);
      if (refusals % 2) co_await client.next("presence refused");
      co_await service.greet();
      service.tell("RESUMED", 2);
      co_await client.next("connected");
      if (refusals % 2) CHECK((co_await service.hear())["activities"].items().empty());
    }
    client.session.set_presence(busy_with({game}));
    CHECK((co_await service.hear())["activities"].items().empty());
  };
  net::run_loop(main());
}
