#include <doctest/doctest.h>
#include <fmt/format.h>

#include "net/runtime.h"
#include "net/websocket.h"
#include "net/websocket_frames.h"

using namespace std::chrono_literals;

namespace {

net::Task<net::WebSocket> accept_one(net::Listener listener) {
  const net::Connection connection = co_await listener.accept();
  std::string received;
  std::optional<net::Head> head;
  while (!(head = net::take_head(received))) co_await connection.read(received);
  co_return accept_websocket(connection, head->headers, received);
}

net::Task<> echo(net::Listener listener) {
  const net::WebSocket socket = co_await accept_one(listener);
  while (auto message = co_await socket.receive()) socket.send(std::move(message->bytes), message->binary);
}

std::string address(const net::Listener& listener) {
  return fmt::format("ws://127.0.0.1:{}/gateway?v=9", listener.port());
}

}

TEST_CASE("messages of all sizes come back in order, then both sides close") {
  const auto main = []() -> net::Task<> {
    const net::Listener listener;
    net::spawn(echo(listener));
    const auto socket = co_await net::open_websocket(address(listener));
    REQUIRE(socket);
    const size_t sizes[] = {0, 1, 125, 126, 65535, 65536, 20'000'000};
    for (const size_t size : sizes) socket->send(std::string(size, char('a' + size % 7)), size % 2);
    for (const size_t size : sizes) {
      const auto message = co_await socket->receive();
      REQUIRE(message);
      CHECK(message->bytes == std::string(size, char('a' + size % 7)));
      CHECK(message->binary == bool(size % 2));
    }
    socket->close(4000);
    const auto closed = co_await socket->receive();
    REQUIRE_FALSE(closed);
    CHECK(closed.error().code == 4000);
  };
  net::run_loop(main());
}

TEST_CASE("frames are taken apart wherever the stream is cut, and broken ones are refused") {
  using enum net::FrameState;
  std::string stream = net::make_frame(net::Opcode::Text, "hello", true);
  const size_t first = stream.size();
  stream += net::make_frame(net::Opcode::Binary, std::string(300, 'x'), true);
  for (size_t cut = 0; cut <= stream.size(); ++cut) {
    CAPTURE(cut);
    size_t place = 0;
    net::Frame frame;
    CHECK(take_frame(std::string_view(stream).substr(0, cut), place, true, frame) ==
          (cut < first ? Incomplete : Whole));
    if (cut < first) continue;
    CHECK(frame.payload == "hello");
    const auto second = take_frame(std::string_view(stream).substr(0, cut), place, true, frame);
    CHECK(second == (cut < stream.size() ? Incomplete : Whole));
  }
  struct Case {
    std::string_view what, bytes;
  };
  using namespace std::string_view_literals;
  const Case broken[] = {
      {"reserved bits", "\xC1\x00"sv},        {"an unknown kind", "\x83\x00"sv},
      {"masked by the server", "\x81\x80"sv}, {"a ping in pieces", "\x09\x00"sv},
      {"a long ping", "\x89\x7E\x01\x00"sv},  {"an endless frame", "\x82\x7F\xFF\xFF\xFF\xFF\xFF\xFF\xFF\xFF"sv}};
  for (const auto& [what, bytes] : broken) {
    CAPTURE(what);
    size_t place = 0;
    net::Frame frame;
    CHECK(take_frame(bytes, place, false, frame) == Broken);
  }
}

TEST_CASE("a message may come in pieces, byte by byte, with pings between") {
  const auto serve = [](net::Listener listener) -> net::Task<> {
    const net::Connection connection = co_await listener.accept();
    std::string received;
    std::optional<net::Head> head;
    while (!(head = net::take_head(received))) co_await connection.read(received);
    const net::WebSocket keep_open = accept_websocket(connection, head->headers);
    co_await net::sleep(1ms);
    using namespace std::string_view_literals;
    for (const char byte : "\x01\x02he\x89\x01!\x00\x02ll\x80\x01o\x88\x06\x0F\xA4gone"sv)
      co_await connection.write(std::string(1, byte));
    co_await net::sleep(1s);
  };
  const auto main = [&]() -> net::Task<> {
    const net::Listener listener;
    net::spawn(serve(listener));
    const auto socket = co_await net::open_websocket(address(listener));
    REQUIRE(socket);
    const auto message = co_await socket->receive();
    REQUIRE(message);
    CHECK(message->bytes == "hello");
    const auto closed = co_await socket->receive();
    REQUIRE_FALSE(closed);
    CHECK(closed.error().code == 4004);
    CHECK(closed.error().text == "closed by the server (4004: gone)");
  };
  net::run_loop(main());
}

TEST_CASE("a server that isn't one is told apart") {
  const auto serve = [](net::Listener listener, std::string answer) -> net::Task<> {
    while (true) {
      const net::Connection connection = co_await listener.accept();
      std::string received;
      co_await connection.read(received);
      co_await connection.write(answer);
      connection.close();
    }
  };
  const auto main = [&]() -> net::Task<> {
    constexpr const char* CASES[][2] = {
        {"HTTP/1.1 502 Bad Gateway\r\n\r\n", "the server answered \"HTTP/1.1 502 Bad Gateway\""},
        {"HTTP/1.1 101 Yes\r\nSec-WebSocket-Accept: x\r\n\r\n", "the server doesn't speak WebSocket"},
        {"HTTP/1.1 101 Ye", "the connection was cut"},
        {"", "the connection was cut"},
    };
    for (const auto& [answer, text] : CASES) {
      const net::Listener listener;
      const net::Job server = net::start(serve(listener, answer));
      const auto socket = co_await net::open_websocket(address(listener));
      REQUIRE_FALSE(socket);
      CHECK(socket.error().text == text);
    }
  };
  net::run_loop(main());
}

TEST_CASE("websocket: a message above the caller's limit ends the connection") {
  net::run_loop([]() -> net::Task<> {
    const net::Listener listener;
    net::spawn(echo(listener));
    const auto socket = co_await net::open_websocket(address(listener), {}, 1000);
    socket->send(std::string(1000, 'x'));
    socket->send(std::string(1001, 'x'));
    CHECK((co_await socket->receive()).has_value());
    CHECK_FALSE((co_await socket->receive()).has_value());
  }());
}
