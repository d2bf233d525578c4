#include <doctest/doctest.h>

#include "testing/signed_in.h"
#include "toolkit/widget_details.h"

TEST_CASE("the open inbox keeps its list, and follows those in it that are edited or deleted") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  server.fault("/users/@me/mentions", {.status = 403});
  ana.click("Inbox");
  ana.click("Try Again");
  REQUIRE(ana.shows("Nobody's mentioned you yet."));

  const std::string ping = "<@" + to_string(server.person("ana").id) + "> ";
  const json::Value message =
      server.ask("ben", "POST", "/channels/112/messages", json::object({{"content", ping + "soup?"}})).body;
  const std::string path = "/channels/112/messages/" + std::string(message["id"].text());
  CHECK_FALSE(ana.shows("soup?"));
  for (int i = 0; i < 2; ++i) ana.click("Inbox");
  CHECK(ana.shows("soup?"));
  server.ask("ben", "PATCH", path, json::object({{"content", ping + "bread?"}}));
  CHECK(ana.shows("bread?"));
  server.ask("ben", "DELETE", path);
  CHECK_FALSE(ana.shows("bread?"));
}

TEST_CASE("a mention in the inbox leads to itself, also where a newer one stands on its card") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  const std::string ping = "<@" + to_string(server.person("ana").id) + "> ";
  const auto write = [&](std::string words) {
    server.ask("ben", "POST", "/channels/112/messages", json::object({{"content", std::move(words)}}));
  };
  write(ping + "what is the code of the door?");
  for (int i = 0; i < 60; ++i) write("chatter");
  write(ping + "thanks!");
  ana.click("Inbox");
  ana.click(" what is the code of the door?");
  CHECK_FALSE(ana.shows("Nobody's mentioned you yet."));
  CHECK(ana.shows("what is the code of the door?"));
  CHECK_FALSE(ana.shows("thanks!"));
}

TEST_CASE("by key, a mention in the inbox leads to itself, also in another channel") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  toolkit::set_listener(ana.screen.ctx(), true);
  const std::string words = "<@" + to_string(server.person("ana").id) + "> soup?";
  server.ask("ben", "POST", "/channels/112/messages", json::object({{"content", words}}));
  ana.click("Inbox");
  ana.key(toolkit::Key::Tab);
  ana.key(toolkit::Key::Enter);
  const auto focused = ana.screen.ctx().focused();
  const toolkit::WidgetNode* node = focused ? ana.screen.find(*focused) : nullptr;
  REQUIRE(node);
  CHECK(node->label.contains("soup?"));
}
