#include <doctest/doctest.h>

#include "store/channels.h"
#include "store/guild_notifications.h"
#include "store/guilds.h"
#include "store/members.h"
#include "store/relationships.h"

namespace store {
namespace {

constexpr Snowflake GUILD{1}, CHANNEL{10}, ROLE{20}, USER{30};

struct Account {
  Store store;

  template <class Function, class... More> void apply(Function function, const char* text, More... more) {
    json::Reader reader = json::lenient(text);
    function(store, reader, more...);
  }
  Account() {
    apply(apply_guild_create, R"({"id": "1", "name": "a", "channels": [{"id": "10", "type": 0}],
                                  "roles": [{"id": "20", "name": "cooks"}]})");
  }
};

}

TEST_CASE_FIXTURE(Account, "whatever the gateway tells of a thing is newer than an answer that was on its way") {
  constexpr struct {
    void (*apply)(Store&, json::Reader&);
    const char* text;
    Snowflake thing;
  } DISPATCHES[] = {
      {apply_guild_create, R"({"id": "1", "channels": [{"id": "10", "type": 0}]})", CHANNEL},
      {apply_guild_update, R"({"id": "1", "name": "b"})", GUILD},
      {apply_emojis_update, R"({"guild_id": "1", "emojis": []})", GUILD},
      {apply_role_update, R"({"guild_id": "1", "role": {"id": "20", "name": "bakers"}})", ROLE},
      {apply_role_delete, R"({"guild_id": "1", "role_id": "20"})", ROLE},
      {apply_relationship, R"({"id": "30", "type": 1})", USER},
      {remove_relationship, R"({"id": "30"})", USER},
  };
  for (const auto& [dispatch, text, thing] : DISPATCHES) {
    CAPTURE(text);
    const uint32_t asked = last_word(store);
    CHECK_FALSE(was_told_since(store, asked, thing));
    apply(dispatch, text);
    CHECK(was_told_since(store, asked, thing));
  }
}

TEST_CASE_FIXTURE(Account, "a late answer changes neither a server nor a member of whom the gateway has told since") {
  const uint32_t asked = last_word(store);
  const auto nick = [&] { return member(store, GUILD, USER)->nick; };
  apply(apply_guild_answer, R"({"id": "1", "name": "b"})", asked);
  const auto put_member = [](Store& store, json::Reader& reader, uint32_t asked) {
    apply_member_answer(store, GUILD, reader, asked);
  };
  apply(put_member, R"({"user": {"id": "30"}, "nick": "b"})", asked);
  CHECK(guild(store, GUILD)->name == "b");
  CHECK(nick() == "b");

  apply(apply_guild_update, R"({"id": "1", "name": "c"})");
  update_member(store, GUILD, USER, {.nick = "c"});
  apply(apply_guild_answer, R"({"id": "1", "name": "b"})", asked);
  apply(put_member, R"({"user": {"id": "30"}, "nick": "b"})", asked);
  CHECK(guild(store, GUILD)->name == "c");
  CHECK(nick() == "c");
}

}
