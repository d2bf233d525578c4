#include <doctest/doctest.h>

#include "net/alarm.h"
#include "net/runtime.h"
#include "net/udp.h"

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

TEST_CASE("udp: a connected socket hears its peer and nobody else") {
  net::run_loop([]() -> net::Task<> {
    const auto bound = [] { return net::UdpSocket::bind({net::LOOPBACK}).value(); };
    const net::UdpSocket client = bound(), server = bound(), stranger = bound();
    CHECK(client.connect({net::LOOPBACK, server.port()}));
    CHECK(client.send("ping"));
    co_await server.readable();
    const net::Datagram ping = server.take().value();
    CHECK(ping.bytes == "ping");

    stranger.send_to(ping.from, "boo");
    server.send_to(ping.from, "pong");
    co_await client.readable();
    CHECK(client.take().value().bytes == "pong");
    CHECK_FALSE(client.take());
  }());
}

TEST_CASE("alarm: a task waits for the moment that was set last, and can be ended meanwhile") {
  net::run_loop([]() -> net::Task<> {
    const net::Alarm alarm, never;
    const auto moment = Clock::now() + 30ms;
    net::Job forgotten = net::start(never.wait());
    net::spawn([](net::Alarm alarm, Clock::time_point moment) -> net::Task<> {
      alarm.set(moment + 1h);
      co_await net::sleep(1ms);
      alarm.set(moment);
    }(alarm, moment));
    co_await alarm.wait();
    CHECK(Clock::now() >= moment);
    forgotten = {};
    co_await net::sleep(5ms);
  }());
}
