#include <cstdlib>

#include <doctest/doctest.h>
#include <fmt/format.h>

#include "net/connection.h"
#include "net/http_client.h"
#include "net/runtime.h"
#include "net/websocket.h"

namespace {

// Answers instead of the server that the client asked for.
net::Task<> serve_one(net::Connection connection, net::Queue<std::string> asked) {
  std::string received;
  std::optional<net::Head> head;
  while (!(head = net::take_head(received)))
    if (!co_await connection.read(received)) co_return;
  asked.push(head->first_line);
  if (!head->first_line.starts_with("CONNECT")) {
    co_await connection.write("HTTP/1.1 204 No Content\r\n\r\n");
    co_return;
  }
  co_await connection.write("HTTP/1.1 200 Go on\r\n\r\n");
  while (!(head = net::take_head(received)))
    if (!co_await connection.read(received)) co_return;
  const net::WebSocket socket = accept_websocket(connection, head->headers, received);
  socket.send("through the tunnel");
  co_await socket.receive();
}

net::Task<> serve(net::Listener listener, net::Queue<std::string> asked) {
  while (true) net::spawn(serve_one(co_await listener.accept(), asked));
}

}

TEST_CASE("requests and WebSockets go through the environment's proxy, but not those to this machine") {
  const auto main = []() -> net::Task<> {
    const net::Listener listener;
    net::Queue<std::string> asked;
    net::spawn(serve(listener, asked));
    ::setenv("http_proxy", fmt::format("http://127.0.0.1:{}", listener.port()).c_str(), 1);

    const net::HttpClient client("Tester");
    net::HttpRequest far{.url = "http://far.test/x"},
        near{.url = fmt::format("http://localhost:{}/x", listener.port())};
    CHECK((co_await client.send(std::move(far))).has_value());
    CHECK(co_await asked.pop() == "GET http://far.test/x HTTP/1.1");
    CHECK((co_await client.send(std::move(near))).has_value());
    CHECK(co_await asked.pop() == "GET /x HTTP/1.1");

    const auto socket = co_await net::open_websocket("ws://far.test/gateway");
    REQUIRE_MESSAGE(socket.has_value(), socket.error().text);
    CHECK(co_await asked.pop() == "CONNECT far.test:80 HTTP/1.1");
    const auto message = co_await socket->receive();
    CHECK((message && message->bytes == "through the tunnel"));
    ::unsetenv("http_proxy");
  };
  net::run_loop(main());
}
