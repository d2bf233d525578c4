#include <doctest/doctest.h>
#include <fmt/format.h>

#include "discord/testing/edits.h"
#include "testing/signed_in.h"
#include "toolkit/input.h"

namespace {

using namespace discord::testing;

TEST_CASE("the preview above an answer follows its message") {
  testing::Server server;
  const json::Value question = post_message(server.world, server.channel(GENERAL), server.person("ben"),
                                            json::object({{"content", "Meet at 5"}}));
  testing::SignedIn ana{server, "ana"};
  ana.right_click("Meet at 5");
  ana.click("Reply");
  ana.type("fine");
  ana.key(toolkit::Key::Enter);
  const std::string path = fmt::format("/channels/{}/messages/{}", GENERAL.value, question["id"].text());
  SUBCASE("edited") {
    server.ask("ben", "PATCH", path, json::object({{"content", "Meet at 6"}}));
  }
  SUBCASE("deleted") {
    server.ask("ben", "DELETE", path);
    CHECK(ana.shows("Original message was deleted"));
  }
  CHECK_FALSE(ana.shows("Meet at 5"));
}

}
