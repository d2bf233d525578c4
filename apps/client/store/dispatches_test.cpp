#include <random>

#include <doctest/doctest.h>

#include "store/long_day_test.h"

namespace store {

TEST_CASE("after thousands of dispatches in any order the lists agree with the tables, and every kept answer is the "
          "one made anew") {
  for (uint32_t seed = 1; seed <= 20; ++seed) {
    CAPTURE(seed);
    Day day(std::mt19937{seed});
    for (int i = 0; i < 2000; ++i) {
      CAPTURE(i);
      REQUIRE_NOTHROW(day.dispatch());
      REQUIRE_NOTHROW(day.check());
    }
  }
}

TEST_CASE("a channel stays in its server, and the deepest heap of threads goes with its root") {
  Store store;
  const auto apply = [&](auto function, const std::string& text) {
    json::Reader reader(text);
    function(store, reader, AsOf::now());
  };
  apply(apply_guild_create, R"({"id": "1", "channels": [{"id": "10", "type": 0, "name": "a"}]})");
  REQUIRE(guild_channel_tree(store, {1}).size() == 1);
  apply(apply_guild_create, R"({"id": "2", "channels": [{"id": "10", "type": 0, "name": "stolen"}]})");
  apply_guild_delete(store, {2}, AsOf::now());
  REQUIRE(channel(store, {10}));
  CHECK(guild_channel_tree(store, {1})[0].name == "a");

  apply(apply_thread_list_sync, R"({"guild_id": "1", "channel_ids": ["11"], "threads": [
    {"id": "11", "type": 11, "parent_id": "11"}, {"id": "12", "type": 11, "parent_id": "11"}]})");
  CHECK(channel(store, {12}));

  // Each thread is reported before the one that contains it.
  constexpr int DEEP = 200'000;
  for (int id = 100 + DEEP; id > 100; --id)
    apply(apply_channel_update, fmt::format(R"({{"id": "{}", "type": 11, "parent_id": "{}"}})", id, id - 1));
  remove_channel(store, {101}, AsOf::now());
  CHECK_FALSE(channel(store, {100 + DEEP}));
}

}
