#include <doctest/doctest.h>
#include <fmt/format.h>
#include <sys/fsuid.h>
#include <unistd.h>

#include "net/connection.h"
#include "net/http_client.h"
#include "net/runtime.h"
#include "net/strangers.h"
#include "net/websocket.h"

namespace {

net::Task<> answer_all(net::Listener listener, std::shared_ptr<std::string> heard) {
  while (true) {
    const net::Connection connection = co_await listener.accept();
    if (co_await connection.read(*heard)) co_await connection.write("HTTP/1.1 204 No Content\r\n\r\n");
  }
}

}

TEST_CASE("strangers: nothing is sent to another user's port before that user is trusted") {
  if (getuid() != 0) return;  // only root can open a port as somebody else
  const auto main = []() -> net::Task<> {
    setfsuid(4321);
    const net::Listener listener;
    setfsuid(0);
    const auto heard = std::make_shared<std::string>();
    net::spawn(answer_all(listener, heard));
    net::refuse_other_users();

    const net::HttpClient client("Tester");
    const std::string address = fmt::format("127.0.0.1:{}", listener.port());
    for (int again = 0; again < 2; ++again) CHECK_FALSE(co_await client.send({.url = "http://" + address}));
    CHECK_FALSE(co_await net::open_websocket("ws://" + address));
    CHECK(*heard == "");

    const auto refused = net::take_refused_stranger();
    CHECK(refused == net::Stranger{"4321", address});
    CHECK_FALSE(net::take_refused_stranger());
    net::trust(refused.value());
    CHECK(co_await client.send({.url = "http://" + address}));
  };
  net::run_loop(main());
}

TEST_CASE("strangers: a port counts as another user's by whichever of its sockets") {
  const std::string own = std::to_string(getuid());
  const auto table = [](const std::string& local, const std::string& user) {
    return "  sl  local_address rem_address   st tx_queue rx_queue tr tm->when retrnsmt   uid  timeout inode\n"
           "   0: " +
           local + " 00000000:0000 0A 00000000:00000000 00:00000000 00000000 " + user + "        0 5210 1 0 100\n";
  };
  const std::string LOOPBACK_IN_6 = "0000000000000000FFFF00000100007F";
  const struct {
    std::string sockets;
    const char* ip;
    bool is_strangers;
  } CASES[] = {
      {table("0100007F:2253", "4321"), "127.0.0.1", true},
      {table("00000000:2253", "4321"), "127.0.0.1", true},
      {table(LOOPBACK_IN_6 + ":2253", "4321"), "127.0.0.1", true},
      {table("00000000000000000000000001000000:2253", "4321"), "::1", true},
      {table("0100007F:2253", own) + table("0100007F:2253", "4321"), "127.0.0.1", true},
      {table("0100007F:2253", own), "127.0.0.1", false},
      {table("0100007F:2253", "0"), "127.0.0.1", false},
      {table("0100007F:2254", "4321"), "127.0.0.1", false},
      {table("0200007F:2253", "4321"), "127.0.0.1", false},
      {"", "127.0.0.1", false},
  };
  for (const auto& [sockets, ip, is_strangers] : CASES) {
    CAPTURE(sockets);
    CHECK(net::find_stranger(sockets, ip, 8787).has_value() == is_strangers);
  }
}
