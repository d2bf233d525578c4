#include <doctest/doctest.h>

#include "base/text/url.h"
#include "discord/addresses.h"
#include "discord/gateway/address.h"
#include "discord/testing/chat_server.h"
#include "discord/testing/hosts.h"
#include "net/runtime.h"
#include "net/testing/named_hosts.h"

using namespace discord;
using namespace discord::gateway;

TEST_CASE("a login goes to no gateway but the service's own, and encrypted") {
  constexpr const char* RIGHT = "wss://gateway-us-east1-b.discord.gg/?v=9&encoding=json&compress=zlib-stream";
  const struct {
    const char *server, *named, *taken;
  } CASES[] = {
      {"https://discord.com", "wss://gateway-us-east1-b.discord.gg", RIGHT},
      {"https://discord.com", "wss://gateway-us-east1-b.discord.gg/?v=6", RIGHT},
      {"https://discord.com", "ws://gateway-us-east1-b.discord.gg", ""},
      {"https://discord.com", "wss://gateway.discord.gg.example.org", ""},
      {"https://discord.com", "wss://gateway.discord.gg@example.org", ""},
      {"https://discord.com", "wss://notdiscord.gg", ""},
      {"https://discord.com", "", ""},
      {"https://chat.example.org", "wss://gateway-us-east1-b.discord.gg", ""},
  };
  for (const auto& [server, named, taken] : CASES) {
    INFO(std::string(named));
    Addresses addresses{server};
    take_resume_address(addresses, named);
    CHECK(addresses.resuming == taken);
  }
}

TEST_CASE("the service's gateway is asked for once, and again when it isn't there any more") {
  testing::ChatServer server;
  server.with_world([](testing::World& world) { world.address = addresses::WEB; });
  const net::testing::NamedHosts hosts(testing::service_hosts(), *text::parse_url(server.address())->port);
  const auto main = [&]() -> net::Task<> {
    const auto addresses = std::make_shared<Addresses>(std::string(addresses::WEB));
    const auto opens = [&](bool resumes) -> net::Task<bool> {
      co_return (co_await open_connection(addresses, resumes, std::chrono::seconds(20))).has_value();
    };
    CHECK(co_await opens(false));
    CHECK(co_await opens(false));
    CHECK(server.seen("/gateway").size() == 3);
    take_resume_address(*addresses, "wss://gone.discord.gg");
    CHECK(co_await opens(true));
    CHECK(server.seen("/gateway").size() == 4);
    addresses->usual = "wss://gone.discord.gg";
    CHECK_FALSE(co_await opens(false));
    CHECK(co_await opens(false));
    CHECK(server.seen("/gateway").size() == 6);
  };
  net::run_loop(main());
}
