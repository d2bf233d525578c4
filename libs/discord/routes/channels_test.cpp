#include <doctest/doctest.h>

#include "base/json/parse.h"
#include "discord/routes/channels.h"

using namespace discord::routes;

TEST_CASE("a channel is moved among its siblings as they stand by then") {
  const auto order_sent = [](const char* newest) {
    const Snowflake moved{3};
    const ChannelMove move{.channel = moved, .parent = Snowflake{9}, .siblings = {{1}, {3}, {2}, {4}}};
    std::string ids;
    const json::Value places = move_channel({100}, move).rebase->body(*json::parse(newest));
    for (const json::Value& place : places.items()) {
      ids += place["id"].text();
      CHECK((place["parent_id"] == "9") == (place["id"] == "3"));
    }
    return ids;
  };
  CHECK(order_sent("null") == "1324");
  // Somebody else has put the fourth first, taken the second elsewhere and made a fifth.
  CHECK(order_sent(R"([{"id": "4", "parent_id": "9", "position": 0}, {"id": "1", "parent_id": "9", "position": 1},
                       {"id": "2", "parent_id": "8", "position": 1}, {"id": "3", "parent_id": "9", "position": 2},
                       {"id": "5", "parent_id": "9", "position": 7}])") == "413");
}

TEST_CASE("a channel that was dragged to the end gets there, though its last neighbour was taken to the top") {
  const ChannelMove move{.channel = {1}, .siblings = {{2}, {3}, {4}, {1}}};
  CHECK(order_after(move, {{0, {4}}, {2, {2}}, {3, {3}}}) == std::vector<Snowflake>{{4}, {2}, {3}, {1}});
}
