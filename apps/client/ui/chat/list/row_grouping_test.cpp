#include <doctest/doctest.h>

#include "ui/chat/list/row_grouping.h"

using namespace ui::chat;

TEST_CASE("message list: who writes on within seven minutes needs no second header") {
  using discord::model::MessageSnapshot;
  constexpr uint64_t MINUTE = uint64_t(60'000) << 22;
  const Message first{.id = {100 * MINUTE}, .author = {.id = {1}}};
  const auto follows = [&](uint64_t after, uint64_t author = 1, uint8_t type = 0) {
    return continues({.id = {first.id.value + after}, .author = {.id = {author}}, .type = type}, first);
  };
  CHECK(follows(7 * MINUTE - (1 << 22)));
  CHECK(!follows(7 * MINUTE));
  CHECK(follows(-MINUTE));  // the service's clocks may differ
  CHECK(!follows(MINUTE, 2));
  CHECK(!follows(MINUTE, 1, 19));

  const auto bridged = [](uint64_t id, const char* name) {
    return Message{.id = {id}, .author = {.id = {1}, .username = name}, .webhook_id = discord::model::Snowflake{1}};
  };
  CHECK(continues(bridged(101 * MINUTE, "Ember"), bridged(100 * MINUTE, "Ember")));
  CHECK(!continues(bridged(101 * MINUTE, "Rowan"), bridged(100 * MINUTE, "Ember")));

  const Message forward{.id = {101 * MINUTE},
                        .author = {.id = {1}},
                        .message_reference = {{.type = 1}},
                        .message_snapshots = {MessageSnapshot{}}};
  CHECK(!continues(forward, first));
  Message reply = first;
  reply.type = 19;
  CHECK(continues({.id = {101 * MINUTE}, .author = {.id = {1}}}, reply));
}
