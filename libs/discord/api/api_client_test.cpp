#include <doctest/doctest.h>
#include <fmt/format.h>
#include <unistd.h>

#include "base/json/parse.h"
#include "base/text/encodings.h"
#include "discord/api/messages.h"
#include "discord/api/ratelimit.h"
#include "discord/api/reqlog.h"
#include "discord/api/send_route.h"
#include "discord/api/server.h"
#include "discord/api/server_auth.h"
#include "discord/api/spam_guard.h"
#include "discord/routes/relationships.h"
#include "discord/testing/chat_server.h"
#include "net/connection.h"
#include "net/runtime.h"

using namespace std::chrono_literals;
using namespace discord;
using http::Method;
using testing::Fault;

namespace {

constexpr const char* CHANNEL = "/channels/111/messages";

std::string told(const http::ApiResult<std::string>& answer) {
  return answer ? "fine" : answer.error().text;
}

net::Task<std::string> get(http::ApiClient api, std::string path) {
  http::Request request;
  request.path = std::move(path);
  co_return told(co_await api.execute(std::move(request)));
}

struct Fixture {
  testing::ChatServer server;
  bool is_used = server::set_base_url(server.address());  // a client keeps to the server it was made for
  http::ApiClient api{server.add_user("ana", "ana")};
};

net::Task<ApiResult<model::Message>> send_message(http::ApiClient api, model::OutgoingMessage message) {
  int tries = 0;
  model::Snowflake arrived;
  const auto again = [&](http::ApiError) -> net::Task<bool> { co_return ++tries < 5; };
  co_return co_await http::send_message_with_files(api, std::make_shared<model::OutgoingMessage>(message), arrived,
                                                   again);
}

}

TEST_CASE_FIXTURE(Fixture, "whatever the server does, a request ends with its answer or a plain reason") {
  struct Case {
    const char* what;
    std::vector<Fault> faults;
    std::string expected;
  };
  const Case cases[] = {
      {"nothing", {}, "fine"},
      {"an error", {{.status = 503}}, "Discord returned 503: A fault of the test server"},
      {"a page of megabytes",
       {{.status = 502, .message = std::string(7 << 20, 'x')}},
       "Discord returned 502: " + std::string(300, 'x') + "…"},
      {"put off without a time", {{.status = 429}}, "Discord returned 429: A fault of the test server"},
      {"put off twice", {{.kind = Fault::RateLimit, .times = 2}}, "fine"},
      {"put off three times",
       {{.kind = Fault::RateLimit, .times = 3}},
       "rate limited too many times on GET /channels/111/messages"},
      {"byte by byte", {{.kind = Fault::Slow}}, "fine"},
      {"cut at once", {{.kind = Fault::Cut, .times = 2}}, "couldn't reach Discord (Empty reply from server)"},
      {"cut in the body", {{.kind = Fault::Cut, .after = 176}}, "couldn't read Discord's answer ("},
      {"garbled", {{.kind = Fault::Garble}}, "couldn't reach Discord (Received HTTP/0.9 when not allowed)"},
      {"put off for an hour",
       {{.kind = Fault::RateLimit, .seconds = 3600}},
       "Discord returned 429: You are being rate limited."},
      {"asked again within that hour", {}, "Discord returned 429: You are being rate limited."},
  };
  const auto main = [&]() -> net::Task<> {
    for (const auto& [what, faults, expected] : cases) {
      CAPTURE(what);
      for (const Fault& fault : faults) server.fault(CHANNEL, fault);
      const std::string answer = co_await get(api, CHANNEL);
      CHECK(answer.starts_with(expected));
    }
    const std::string odd = co_await get(api, "/users/@me/../../admin");
    CHECK(odd == "not a route: /users/@me/../../admin");
  };
  net::run_loop(main());
}

TEST_CASE_FIXTURE(Fixture,
                  "a page that isn't the service's own is never shown, nor an answer if it says that all is well "
                  "or while the gateway is away") {
  constexpr const char* PAGE = "<html><h1>Not Found</h1></html>";
  struct Case {
    int status;
    std::string message;
    bool is_open;  // while the gateway is away
  };
  const auto main = [&]() -> net::Task<> {
    for (const auto& [status, message, is_open] : {Case{404, PAGE, true},
                                                   {401, PAGE, true},
                                                   {200, PAGE, true},
                                                   {413, PAGE, false},
                                                   {404, "Unknown Channel", false}}) {
      CAPTURE(status);
      for (const bool is_away : {true, false}) {
        api.set_gateway_away(is_away);
        server.fault(CHANNEL, {.status = status, .message = message});
        const auto answer = co_await api.execute({.path = CHANNEL});
        REQUIRE_FALSE(answer);
        CHECK(answer.error().leaves_open() == (is_open && (is_away || status == 200)));
        CHECK_FALSE(answer.error().text.contains("<"));
      }
    }
    for (const int status : {404, 200}) {
      api.set_gateway_away(status == 404);
      server.fault(CHANNEL, {.status = status, .message = PAGE, .method = "POST", .times = 2});
      server.fault("/upload/", {.status = 200, .message = PAGE});
      const auto bytes = std::make_shared<std::string>("the recipe");
      const auto sent = co_await send_message(
          api, {.channel_id = {111}, .nonce = std::to_string(status), .attachments = {{"cake.txt", bytes}}});
      REQUIRE(sent);
      REQUIRE(sent->attachments.size() == 1);
      CHECK(sent->attachments[0].size == bytes->size());
    }
  };
  net::run_loop(main());
}

TEST_CASE_FIXTURE(Fixture, "an account that is put off as a whole asks for nothing else meanwhile") {
  constexpr const char* OTHER = "/users/@me";
  server.fault(CHANNEL, {.kind = Fault::RateLimit, .seconds = 3600, .is_global = true});
  const auto main = [&]() -> net::Task<> {
    for (const char* path : {CHANNEL, OTHER}) {
      const std::string answer = co_await get(api, path);
      CHECK(answer == "Discord returned 429: You are being rate limited.");
    }
  };
  net::run_loop(main());
  CHECK(server.seen(OTHER).empty());
}

TEST_CASE_FIXTURE(Fixture, "a request carries the login and tells the client, languages and time zone") {
  const auto main = [&]() -> net::Task<> {
    http::set_locale("de");
    fingerprint::set_timezone("Europe/Berlin");
    fingerprint::set_languages({"de", "de-DE", "en"});
    const auto sent = co_await api.send(Method::Post, CHANNEL, json::object({{"content", "hello"}}));
    CHECK(sent.has_value());
  };
  net::run_loop(main());
  const auto seen = server.seen(CHANNEL);
  REQUIRE(seen.size() == 1);
  const auto header = [&](std::string_view name) { return net::find_header(seen[0].headers, name).value_or("none"); };
  CHECK(header("accept-language") == "de,de-DE;q=0.9,en;q=0.8");
  CHECK(header("x-discord-locale") == "de");
  CHECK(header("x-discord-timezone") == "Europe/Berlin");
  CHECK(header("origin") == "https://discord.com");
  CHECK(header("content-type") == "application/json");
  const auto properties = json::parse(text::from_base64(header("x-super-properties")).value_or(""));
  REQUIRE(properties);
  CHECK((*properties)["browser"].text() == "Safari");
  fingerprint::set_languages({"en-US", "en"});
}

TEST_CASE("a request, which may hold a password, isn't sent on to another host") {
  const auto main = []() -> net::Task<> {
    const net::Listener listener;
    net::spawn([](net::Listener listener) -> net::Task<> {
      const net::Connection connection = co_await listener.accept();
      std::string request;
      co_await connection.read(request);
      co_await connection.write("HTTP/1.1 307 -\r\nLocation: https://127.0.0.1:1/\r\n\r\n");
      connection.close();
    }(listener));
    const http::ApiClient api("token", fmt::format("http://127.0.0.1:{}", listener.port()));
    const auto answer = co_await api.send(Method::Post, "/users/@me", json::object({{"password", "secret"}}));
    REQUIRE_FALSE(answer);
    CHECK(answer.error().text == "couldn't reach Discord (redirected to another server)");
  };
  net::run_loop(main());
}

TEST_CASE_FIXTURE(Fixture, "a refused login is told once, and nothing more is sent with it") {
  int refusals = 0;
  const auto main = [&]() -> net::Task<> {
    const http::ApiClient stranger("wrong");
    http::ApiClient copy = stranger;
    copy.on_refused([&] { ++refusals; });
    for (int i = 0; i < 2; ++i) {
      const std::string answer = co_await get(stranger, CHANNEL);
      CHECK(answer == "Discord returned 401: 401: Unauthorized");
    }
    copy.set_token(server.add_user("ben", "ben"));
    const std::string answer = co_await get(stranger, CHANNEL);
    CHECK(answer == "fine");
  };
  net::run_loop(main());
  CHECK(refusals == 1);
  CHECK(server.seen(CHANNEL).size() == 2);
}

TEST_CASE_FIXTURE(Fixture, "a login ends when it is refused, with either status, and not with a single request") {
  struct Case {
    int status, code;
    bool is_dead;
  };
  const auto main = [&]() -> net::Task<> {
    for (const auto [status, code, is_dead] :
         {Case{400, 50035, false}, Case{401, 60003, false}, Case{401, 0, true}, Case{400, 40001, true}}) {
      CAPTURE(code);
      api.set_token(server.add_user("ana", "ana"));
      server.fault(CHANNEL, {.status = status, .code = code});
      co_await get(api, CHANNEL);
      CHECK((co_await get(api, CHANNEL) == "fine") != is_dead);
    }
  };
  net::run_loop(main());
}

TEST_CASE_FIXTURE(Fixture, "a new login stays when the one before it is refused late") {
  const std::string token = server.add_user("ben", "ben");
  const auto main = [&]() -> net::Task<> {
    api.set_token("of the old password");
    api.on_answer([&] { api.set_token(token); });
    CHECK(co_await get(api, CHANNEL) != "fine");
    CHECK(co_await get(api, CHANNEL) == "fine");
  };
  net::run_loop(main());
}

TEST_CASE_FIXTURE(Fixture, "a message arrives with its files") {
  const auto main = [&]() -> net::Task<> {
    const auto bytes = std::make_shared<std::string>("the recipe");
    const auto place = std::filesystem::temp_directory_path() / fmt::format("talverno-upload-{}", ::getpid());
    std::ofstream(place) << "a file on the disk";
    model::OutgoingMessage message{
        .channel_id = {111}, .nonce = "1", .attachments = {{"cake.txt", bytes}, {"notes.txt", place}}};
    const auto sent = co_await send_message(api, message);
    REQUIRE_MESSAGE(sent.has_value(), sent.error().text);
    REQUIRE(sent->attachments.size() == 2);
    CHECK(sent->attachments[0].filename == "cake.txt");
    CHECK(sent->attachments[0].size == bytes->size());
    CHECK(sent->attachments[1].size == 18);

    server.fault("/channels/111/attachments", {.status = 413});
    const auto refused = co_await send_message(api, message);
    REQUIRE_FALSE(refused);
    CHECK(refused.error().text.starts_with("Discord won't take a file this big from you here (Discord returned 413"));
    server.fault("/channels/111/attachments", {.status = 502});
    server.fault("/upload/", {.kind = Fault::Cut});
    server.fault("/upload/", {.status = 503});
    const auto repeated = co_await send_message(api, message);
    REQUIRE_MESSAGE(repeated.has_value(), repeated.error().text);
    CHECK(repeated->attachments.size() == 2);

    server.fault("/upload/", {.status = 403});
    const auto failed = co_await send_message(api, message);
    REQUIRE_FALSE(failed);
    CHECK(failed.error().text == "Discord didn't accept the upload");
    std::filesystem::remove(place);
  };
  net::run_loop(main());
  for (const testing::Seen& upload : server.seen("/upload/"))
    CHECK_FALSE(net::find_header(upload.headers, "authorization"));
}

TEST_CASE_FIXTURE(Fixture, "an answer that asks for a captcha carries it") {
  server.add_user("captcha", "");
  const auto main = [&]() -> net::Task<> {
    const auto all = co_await api.send(Method::Get, CHANNEL);
    CHECK(all.has_value());
    const auto login = co_await custom_server_auth(server::Login{"captcha", ""}, server.address());
    REQUIRE(login);
    const auto id = model::id_from(text::from_base64(login->substr(0, login->find('.'))).value_or(""));
    const auto add = routes::add_friend(id.value_or(model::Snowflake{}), false);
    const auto asked = co_await http::send(api, add);
    REQUIRE_FALSE(asked);
    REQUIRE(asked.error().captcha);
    CHECK(asked.error().captcha->sitekey == "test-key");
    const model::CaptchaAnswer answer{.key = "solved"};
    const auto done = co_await http::send(api, add, http::captcha_headers(answer));
    CHECK(done.has_value());
  };
  net::run_loop(main());
}

TEST_CASE_FIXTURE(Fixture, "signing in to a server gives a token or the server's reason") {
  const auto main = [&]() -> net::Task<> {
    const auto wrong = co_await custom_server_auth(server::Login{"ana", "x"}, server.address());
    REQUIRE_FALSE(wrong);
    CHECK(wrong.error().text == "Login or password is invalid.");
    const auto open = co_await custom_server_auth(server::Login{"ana", "ana"}, "http://example.com");
    REQUIRE_FALSE(open);
    CHECK(open.error().text == "Use an https address");
    server.fault("/auth/", {.kind = Fault::Garble, .after = 150});
    const auto broken = co_await custom_server_auth(server::Login{"ana", "ana"}, server.address());
    CHECK_FALSE(broken);
    const server::Registration cleo{"c@x.org", "cleo", "c", "2001-12-31"};
    const auto made = co_await custom_server_auth(cleo, server.address());
    CHECK(made.has_value());
    CHECK(server.seen("/auth/register").back().body.contains("\"date_of_birth\":\"2001-12-31\""));
  };
  net::run_loop(main());
}

TEST_CASE("signing in tells a server that is down from an address that has none, and an account with two factors") {
  const auto main = []() -> net::Task<> {
    const net::Listener listener;
    static constexpr const char* CASES[][3] = {
        {"502 Bad Gateway", "<html></html>", "The server isn't working right now. Try again later."},
        {"200 OK", "<html></html>", "This address isn't a Talvern server's"},
        {"404 Not Found", "<html></html>", "This address isn't a Talvern server's"},
        {"200 OK", R"({"token": null, "mfa": true, "ticket": "t"})",
         "This account asks for a two-factor code, which can't be entered here"},
    };
    net::spawn([](net::Listener listener) -> net::Task<> {
      for (const auto& [status, page, expected] : CASES) {
        const net::Connection connection = co_await listener.accept();
        std::string request;
        co_await connection.read(request);
        co_await connection.write(fmt::format("HTTP/1.1 {}\r\nConnection: close\r\n\r\n{}", status, page));
        connection.close();
      }
    }(listener));
    for (const auto& [status, page, expected] : CASES) {
      const std::string address = fmt::format("http://127.0.0.1:{}", listener.port());
      const auto answer = co_await custom_server_auth(server::Login{"ana", "ana"}, address);
      REQUIRE_FALSE(answer);
      CHECK(answer.error().text == expected);
    }
  };
  net::run_loop(main());
}

TEST_CASE("a route's limit holds its requests back in order, and others go on") {
  const auto main = []() -> net::Task<> {
    ratelimit::RouteLimits limits;
    limits.learn("A",
                 {{"x-ratelimit-limit", "1"}, {"x-ratelimit-remaining", "0"}, {"x-ratelimit-reset-after", "0.05"}});
    net::Queue<std::string> order;
    const auto send = [](ratelimit::RouteLimits limits, std::string route, std::string name,
                         net::Queue<std::string> order) -> net::Task<> {
      co_await limits.wait(route);
      order.push(name);
    };
    for (const char* name : {"1", "2"}) net::spawn(send(limits, "A", name, order));
    net::spawn(send(limits, "B", "other", order));
    std::string seen;
    for (int i = 0; i < 3; ++i) seen += co_await order.pop() + " ";
    CHECK(seen == "other 1 2 ");
  };
  net::run_loop(main());
}

TEST_CASE("after a pause one request leaves first, and what would wait for hours ends") {
  const auto main = []() -> net::Task<> {
    for (const bool all_routes : {false, true}) {
      CAPTURE(all_routes);
      ratelimit::RouteLimits limits;
      const std::string other = all_routes ? "B" : "A";
      limits.stop("A", 20ms, all_routes);
      auto first = co_await limits.wait("A");
      REQUIRE(first);
      CHECK_FALSE(co_await net::within(30ms, limits.wait(other)));
      first.reset();
      CHECK(co_await net::within(30ms, limits.wait(other)));
      CHECK(co_await net::within(30ms, limits.wait("A")));

      limits.stop("A", 20ms, all_routes);
      net::Queue<bool> is_let_through;
      net::spawn([](ratelimit::RouteLimits limits, std::string route, net::Queue<bool> told) -> net::Task<> {
        told.push((co_await limits.wait(route)).has_value());
      }(limits, other, is_let_through));
      limits.stop("A", 1h, all_routes);
      limits.stop("A", 1s, all_routes);
      CHECK_FALSE(co_await is_let_through.pop());
    }
  };
  net::run_loop(main());
}

TEST_CASE("a route's key keeps what limits are counted for") {
  constexpr const char* CASES[][2] = {
      {"/channels/12/messages/34?limit=5", "GET /channels/12/messages/:id"},
      {"/users/34/profile", "GET /users/:id/profile"},
      {"/channels/12/messages/34/reactions/%F0%9F%8D%B0/@me", "GET /channels/12/messages/:id/reactions/:x/@me"},
      {"/invites/abc", "GET /invites/:x"},
  };
  for (const auto& [path, key] : CASES) CHECK(ratelimit::route_key(Method::Get, path) == key);
}

TEST_CASE("older pages come at a reader's pace") {
  ratelimit::HistoryPacer pacer;
  const auto now = std::chrono::steady_clock::now();
  for (const auto expected : {0ms, 0ms, 0ms, 2000ms, 4000ms}) CHECK(pacer.next_wait(now) == expected);
  CHECK(pacer.next_wait(now + 1h) == 0ms);
}

TEST_CASE("the same text to many places gives one warning") {
  spam_guard::take_warnings();
  for (uint64_t channel = 1; channel <= 6; ++channel)
    spam_guard::check("/users/1/x", model::Snowflake{channel}, "buy my wonderful thing today");
  const auto warnings = spam_guard::take_warnings();
  REQUIRE(warnings.size() == 1);
  CHECK(warnings[0].title == "You're sending the same message to many places");
}

TEST_CASE("the service gets no more than 40 requests a second") {
  spam_guard::forget();
  for (int i = 0; i < 40; ++i) CHECK(spam_guard::check("/users/1/x", {}, "") == 0ms);
  CHECK(spam_guard::check("/users/1/x", {}, "") > 0ms);
  spam_guard::forget();
}

TEST_CASE_FIXTURE(Fixture, "spam warnings count what the service has heard, not what is repeated in an outage") {
  spam_guard::forget();
  spam_guard::take_warnings();
  server.fault("/users/@me/channels", {.kind = Fault::Cut, .times = 100});
  server.fault("/invites/soup", {.status = 502, .times = 100});
  for (const std::string path : {"/users/@me/channels", "/invites/soup", "/users/@me/relationships"}) {
    const auto main = [&]() -> net::Task<> {
      for (int i = 0; i < 10; ++i) co_await api.execute({.method = Method::Post, .path = path});
    };
    net::run_loop(main());
    CHECK(spam_guard::take_warnings().empty() == !path.ends_with("relationships"));
  }
}

TEST_CASE("the request log keeps no tokens") {
  reqlog::set_recording(true);
  reqlog::clear();
  reqlog::begin(Method::Post, "/interactions/12/secret/callback?x=secret", 0ms);
  reqlog::begin(Method::Post, "/webhooks/12/secret", 0ms);
  reqlog::read([](const auto& entries) {
    CHECK(entries[0].address == "/interactions/12/:token/callback");
    CHECK(entries[1].address == "/webhooks/12/:token");
  });
  reqlog::set_recording(false);
  reqlog::clear();
}

TEST_CASE("the same complaint about two fields is told once") {
  const auto body = json::parse(R"({"message": "Invalid Form Body", "errors": {
      "login": {"_errors": [{"message": "Wrong."}]}, "password": {"_errors": [{"message": "Wrong."}]}}})");
  const std::string text = http::api_error_text(*body);
  CHECK(text.contains("Wrong."));
  CHECK(text.find("Wrong.") == text.rfind("Wrong."));
}
