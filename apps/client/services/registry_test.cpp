/*
 * Runs the lookup against a small HTTP server on this machine, and checks which addresses base_url
 * accepts. The server and the lookup share one event loop; the requests are kept in a shared list,
 * and the event is read from the pipe after the loop has ended. Both tests set
 * TALVERNO_REGISTRY_URL and unset it afterwards, since it belongs to the whole process.
 */
#include <cstdlib>

#include <doctest/doctest.h>
#include <fmt/format.h>

#include "backend/events/local.h"
#include "backend/thread_pipe.h"
#include "net/connection.h"
#include "net/runtime.h"
#include "services/registry.h"

namespace {

// Answers each lookup as if the registry knew only its first user.
net::Task<> serve(net::Listener listener, std::shared_ptr<std::vector<std::string>> requests) {
  while (true) {
    const net::Connection connection = co_await listener.accept();
    // A request can arrive in pieces. Its body ends with the list of keys and the object around
    // it, so "]}" marks the end.
    std::string request;
    while (!request.ends_with("]}")) co_await connection.read(request);
    // Skips the bracket and the quote, then takes the 64 hex digits of a SHA-256 digest.
    const std::string first = request.substr(request.find("[\"") + 2, 64);
    const std::string body = R"({"now": 9, "users": {")" + first + R"(": [3, 7]}})";
    co_await connection.write(
        fmt::format("HTTP/1.1 200 OK\r\nConnection: close\r\nContent-Length: {}\r\n\r\n{}", body.size(), body));
    connection.close();
    requests->push_back(std::move(request));
  }
}

}

TEST_CASE("the registry is asked about many users in a few requests, without their ids") {
  using discord::model::Snowflake;
  const auto pipe = std::make_shared<backend::ThreadPipe>([](std::optional<base::Parcel>) {});
  const auto requests = std::make_shared<std::vector<std::string>>();
  const auto main = [=]() -> net::Task<> {
    const net::Listener listener;
    net::spawn(serve(listener, requests));
    // The spaces and the slashes at the end must be gone for the requests to start with "POST
    // /v1/lookup".
    setenv("TALVERNO_REGISTRY_URL", fmt::format(" http://127.0.0.1:{}// ", listener.port()).c_str(), 1);
    std::vector<Snowflake> users;
    // Each id starts with 1000000, so an id sent as it is would be found in the request below.
    for (uint64_t id = 1; id <= 120; ++id) users.push_back({1'000'000'000 + id});
    co_await registry::look_up(backend::EventSender(pipe), users);
  };
  net::run_loop(main());
  unsetenv("TALVERNO_REGISTRY_URL");

  REQUIRE(requests->size() == 3);
  for (const std::string& request : *requests) {
    CHECK(request.starts_with("POST /v1/lookup HTTP"));
    CHECK_FALSE(request.contains("1000000"));
  }
  const auto event = pipe->next_event(0);
  REQUIRE(event);
  const auto& answer = event->look<backend::events::RegistryUsers>();
  REQUIRE(answer.users.size() == 120);
  CHECK(answer.now == 9);
  // The server knows the first user of each request, which are those at 0, 50 and 100. This also
  // shows that the answers are joined in the order of the users given.
  for (size_t i = 0; i < answer.users.size(); ++i) CHECK(answer.users[i].found == (i % 50 == 0));
  CHECK(answer.users[50].last_seen == 7);
}

TEST_CASE("the registry's address is safe, or there is none") {
  // Plain http passes for localhost alone, and a user name in the address is refused even with
  // https.
  for (const auto& [address, is_taken] : {std::pair{"https://registry.example.org/", true},
                                          {"http://localhost:8080", true},
                                          {"http://registry.example.org", false},
                                          {"https://ana@registry.example.org", false},
                                          {"ftp://localhost", false},
                                          {"", false}}) {
    CAPTURE(address);
    setenv("TALVERNO_REGISTRY_URL", address, 1);
    CHECK(registry::base_url().has_value() == is_taken);
  }
  unsetenv("TALVERNO_REGISTRY_URL");
}
