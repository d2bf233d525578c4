#include <doctest/doctest.h>

#include "app/navigation.h"
#include "discord/testing/edits.h"
#include "store/read_states.h"
#include "testing/convergence/lost_line.h"

// Messages that the user hasn't seen, whatever the line or a window does, aren't marked as read.
namespace {

using namespace std::chrono_literals;
using discord::testing::GENERAL;

struct Missed : testing::LostLine {
  void write(const char* text) {
    post_message(server.world, server.channel(GENERAL), server.person("ben"), json::object({{"content", text}}));
  }
  bool is_unread() { return store::channel_unread(ana.app.store(), GENERAL); }
};

}

TEST_CASE_FIXTURE(Missed, "messages behind a page that failed come by themselves, and count as unread until then") {
  int status = 0;
  SUBCASE("the service has a fault") {
    status = 503;
  }
  SUBCASE("a proxy that is starting knows no such page") {
    status = 404;
  }
  SUBCASE("or refuses it") {
    status = 403;
  }
  server.fault("/channels/111/messages", {.status = status, .method = "GET", .times = 3});
  server.gateway.forget();
  be_cut_off(1);
  write("the oven is on");
  for (int seconds = 0; !ana.shows("Retry") && seconds < 20; ++seconds) pass(1s);
  write("smoke!");
  pass(1s);
  CHECK(ana.shows("smoke!"));
  CHECK_FALSE(ana.shows("the oven is on"));
  CHECK(ana.shows("Retry"));
  CHECK(is_unread());
  CHECK(errors() == 1);

  pass(20s);
  CHECK(ana.shows("the oven is on"));
  CHECK_FALSE(ana.shows("Retry"));
  CHECK_FALSE(is_unread());
}
