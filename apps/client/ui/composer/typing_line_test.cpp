#include <doctest/doctest.h>

#include "base/json/value.h"
#include "discord/model/message_type.h"
#include "discord/testing/edits.h"
#include "testing/made_clock.h"
#include "testing/signed_in.h"

namespace {

using namespace discord::testing;
using json::object;

TEST_CASE("slow mode counts from one's last message, not from joining, and what is sent too soon waits its time") {
  testing::MadeClock clock;
  testing::Server server;
  Channel& general = server.channel(GENERAL);
  change_channel(server.world, general, object({{"rate_limit_per_user", 30}}));
  clock.pass(std::chrono::minutes(1));  // the existing messages are older than that
  post_message(server.world, general, server.person("ben"),
               object({{"type", discord::model::message_type::JOINED}, {"content", ""}}));
  testing::SignedIn ben{server, "ben"};
  CHECK(ben.shows("Slow mode"));

  const auto send = [&](std::string_view text) {
    ben.type(text);
    ben.key(toolkit::Key::Enter);
  };
  const auto newest = [&] { return std::string(general.messages.back()["content"].text()); };
  send("Salt");
  CHECK(newest() == "Salt");
  CHECK(ben.shows("0:30"));
  clock.pass(std::chrono::seconds(10));
  CHECK(ben.shows("0:20"));

  send("Pepper");
  CHECK(newest() == "Salt");
  CHECK(ben.shows("One message every 30 seconds. 0:20"));
  clock.pass(std::chrono::seconds(19));
  server.settle();
  CHECK(newest() == "Salt");
  clock.pass(std::chrono::seconds(2));
  server.settle();
  CHECK(newest() == "Pepper");
  CHECK(ben.shows("0:30"));
}

TEST_CASE("a message that waits in slow mode hears of its change, whichever way that comes") {
  struct Case {
    const char* name;
    void (*change)(testing::Server&);
  };
  const Case cases[] = {
      {"switched off",
       [](testing::Server& server) {
         change_channel(server.world, server.channel(GENERAL), object({{"rate_limit_per_user", 0}}));
       }},
      {"shortened",
       [](testing::Server& server) {
         change_channel(server.world, server.channel(GENERAL), object({{"rate_limit_per_user", 5}}));
       }},
      {"its user becomes a moderator",
       [](testing::Server& server) {
         change_member(server.world, server.guild(KITCHEN), server.person("ben").id,
                       object({{"roles", json::list({MODERATORS})}}));
       }},
      {"switched off while the session is lost",
       [](testing::Server& server) {
         server.gateway.forget();
         change_channel(server.world, server.channel(GENERAL), object({{"rate_limit_per_user", 0}}));
       }},
  };
  for (const auto& [name, change] : cases) {
    INFO(std::string(name));
    testing::MadeClock clock;
    testing::Server server;
    Channel& general = server.channel(GENERAL);
    change_channel(server.world, general, object({{"rate_limit_per_user", 300}}));
    testing::SignedIn ben{server, "ben"};
    for (const char* text : {"Salt", "Pepper"}) {
      ben.type(text);
      ben.key(toolkit::Key::Enter);
    }
    clock.pass(std::chrono::seconds(10));
    server.settle();
    CHECK(general.messages.back()["content"].text() == "Salt");
    change(server);
    for (int second = 0; second < 10; ++second) {
      clock.pass(std::chrono::seconds(1));
      server.settle();
    }
    CHECK(general.messages.back()["content"].text() == "Pepper");
  }
}

}
