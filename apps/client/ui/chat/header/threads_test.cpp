#include <doctest/doctest.h>

#include "app/navigation.h"
#include "store/channels.h"
#include "testing/demo_account.h"
#include "testing/signed_in.h"

TEST_CASE("threads popout: an archived thread doesn't count as active") {
  testing::Server server;
  testing::SignedIn me{server, testing::DEMO};
  REQUIRE(store::threads_of(me.app.store(), *app::place(me.app).channel).size() == 1);
  me.click("Threads");
  CHECK(me.shows("There are no active threads."));
}

TEST_CASE("a thread counts the messages that arrive") {
  using json::object;
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  const json::Value thread =
      server.ask("ben", "POST", "/channels/111/threads", object({{"name", "Soup"}, {"type", 11}})).body;
  const std::string id(thread["id"].text());
  for (const char* text : {"Who cooks?", "I do"})
    server.ask("ben", "POST", "/channels/" + id + "/messages", object({{"content", text}}));
  server.settle();
  CHECK(store::channel(ana.app.store(), *discord::model::id_from(thread["id"]))->message_count == 2);
}

TEST_CASE("a thread offers its notification settings to its members") {
  using json::object;
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  const json::Value thread =
      server.ask("ben", "POST", "/channels/111/threads", object({{"name", "Soup"}, {"type", 11}})).body;
  server.settle();
  app::open_channel(ana.app, discord::model::id_from(thread["id"]));
  REQUIRE(ana.shows("Soup"));
  CHECK_FALSE(ana.screen.find("Notification Settings"));
  server.ask("ana", "POST", "/channels/" + std::string(thread["id"].text()) + "/messages",
             object({{"content", "I do"}}));
  server.settle();
  ana.click("Notification Settings");
  CHECK(ana.shows("Mute Channel"));
}
