#include <doctest/doctest.h>

#include "store/channels.h"
#include "store/date.h"
#include "store/guilds.h"
#include "store/members.h"
#include "store/notification_settings.h"
#include "store/presences.h"
#include "store/relationships.h"
#include "store/roles.h"
#include "store/users.h"

namespace store {
namespace {

constexpr Snowflake GUILD{1}, ROLE{20}, USER{30};

struct Account {
  Store store;

  void apply(void (*function)(Store&, json::Reader&, AsOf), const char* text, AsOf as_of = AsOf::now()) {
    json::Reader reader = json::lenient(text);
    function(store, reader, as_of);
  }
  Account() {
    apply(apply_guild_create, R"({"id": "1", "name": "a", "channels": [{"id": "10", "type": 0, "name": "a"}],
                                  "roles": [{"id": "20", "name": "a"}]})");
    apply(apply_relationship, R"({"id": "30", "type": 1, "nickname": "a"})");
    apply(put_member, R"({"user": {"id": "30"}, "nick": "a"})");
  }
  static void put_member(Store& store, json::Reader& reader, AsOf as_of) {
    apply_member_update(store, GUILD, reader, as_of);
  }
  static void put_channel(Store& store, json::Reader& reader, AsOf as_of) {
    apply_channel_update(store, reader, as_of);
  }
};

}

TEST_CASE_FIXTURE(Account, "an answer counts unless the gateway has told of the thing since the question") {
  const struct {
    void (*apply)(Store&, json::Reader&, AsOf);
    const char *answer, *told;
    std::string_view (*name)(const Store&);
  } THINGS[] = {
      {apply_guild_update, R"({"id": "1", "name": "b"})", R"({"id": "1", "name": "c"})",
       [](const Store& store) -> std::string_view { return guild(store, GUILD)->name; }},
      {apply_role_update, R"({"guild_id": "1", "role": {"id": "20", "name": "b"}})",
       R"({"guild_id": "1", "role": {"id": "20", "name": "c"}})",
       [](const Store& store) -> std::string_view { return role(store, GUILD, ROLE)->name; }},
      {put_channel, R"({"id": "10", "type": 0, "name": "b"})", R"({"id": "10", "type": 0, "name": "c"})",
       [](const Store& store) -> std::string_view { return channel(store, {10})->name; }},
      {put_member, R"({"user": {"id": "30"}, "nick": "b"})", R"({"user": {"id": "30"}, "nick": "c"})",
       [](const Store& store) -> std::string_view { return member(store, GUILD, USER)->nick; }},
      {apply_relationship, R"({"id": "30", "type": 1, "nickname": "b"})", R"({"id": "30", "type": 1, "nickname": "c"})",
       [](const Store& store) -> std::string_view { return relationship(store, USER)->nickname; }},
  };
  for (const auto& [function, answer, told, name] : THINGS) {
    CAPTURE(answer);
    const AsOf asked = AsOf::asked(store);
    apply(function, answer, asked);
    CHECK(name(store) == "b");
    apply(function, told);
    apply(function, answer, asked);
    apply(function, answer, AsOf::before_everything());
    CHECK(name(store) == "c");
  }
}

TEST_CASE_FIXTURE(Account,
                  "what came after the thing I removed had gone outlasts my change, though that shows once more") {
  const uint32_t unfriending = begin_change(store);
  set_relationship_type(store, USER, RelationshipType::None, AsOf::mine());
  hear(store, [&](AsOf as_of) { apply(remove_relationship, R"({"id": "30"})", as_of); });
  hear(store, [&](AsOf as_of) { apply(apply_relationship, R"({"id": "30", "type": 3})", as_of); });
  set_relationship_type(store, USER, RelationshipType::None, AsOf::mine());
  end_change(store, unfriending);
  CHECK(relationship_type(store, USER) == RelationshipType::Incoming);
}

TEST_CASE_FIXTURE(Account, "what has gone while I was changing it stays gone, though my change shows once more") {
  const uint32_t blocking = begin_change(store);
  set_relationship_type(store, USER, RelationshipType::Blocked, AsOf::mine());
  hear(store, [&](AsOf as_of) { apply(apply_relationship, R"({"id": "30", "type": 2})", as_of); });
  hear(store, [&](AsOf as_of) { apply(remove_relationship, R"({"id": "30"})", as_of); });
  show_again(store, blocking, [&] { set_relationship_type(store, USER, RelationshipType::Blocked, AsOf::mine()); });
  end_change(store, blocking);
  CHECK(relationship_type(store, USER) == RelationshipType::None);

  const uint32_t muting = begin_change(store);
  const auto mute = [&] { change_guild_notifications(store, GUILD, {.muted = true}, AsOf::mine()); };
  mute();
  CHECK(guild_muted(store, GUILD));
  apply_guild_delete(store, GUILD, AsOf::now());
  show_again(store, muting, mute);
  CHECK_FALSE(guild_muted(store, GUILD));
}

TEST_CASE_FIXTURE(Account, "a new name counts at once, though the answer to a change of mine has just named its user") {
  void (*apply_answer)(Store&, json::Reader&, AsOf) = put_channel;
  const char* answer = R"({"id": "11", "type": 1, "recipients": [{"id": "30", "username": "old"}]})";
  SUBCASE("as whom I write to") {}
  SUBCASE("as a member") {
    apply_answer = put_member;
    answer = R"({"user": {"id": "30", "username": "old"}, "nick": "b"})";
  }
  const uint32_t change = begin_change(store);
  apply(apply_answer, answer, AsOf::taken(store, change));
  CHECK(user(store, USER)->username == "old");
  apply(apply_presence, R"({"user": {"id": "30", "username": "new"}, "status": "online"})");
  CHECK(user(store, USER)->username == "new");
  apply(apply_answer, answer, AsOf::taken(store, change));
  CHECK(user(store, USER)->username == "new");
}

TEST_CASE_FIXTURE(Account, "a thread goes with its channel, also if an answer said earlier that the channel has gone") {
  remove_channel(store, {10}, AsOf::asked(store));
  apply(put_channel, R"({"id": "11", "type": 11, "guild_id": "1", "parent_id": "10", "name": "a"})");
  CHECK(channel(store, {11}));
  remove_channel(store, {10}, AsOf::now());
  CHECK_FALSE(channel(store, {11}));
}

TEST_CASE_FIXTURE(Account, "whoever has left a server isn't brought back by what was told or asked before") {
  constexpr const char* OLD = R"({"user": {"id": "30"}, "nick": "b"})";
  const AsOf asked = AsOf::asked(store);
  const uint32_t renaming = begin_change(store);
  apply(put_member, R"({"user": {"id": "30"}, "nick": "c"})", AsOf::mine());
  hear(store, [&](AsOf as_of) { apply(put_member, OLD, as_of); });
  remove_member(store, GUILD, USER, AsOf::now());
  end_change(store, renaming);
  CHECK_FALSE(member(store, GUILD, USER));
  apply(put_member, OLD, asked);
  CHECK_FALSE(member(store, GUILD, USER));
  apply(put_member, OLD);  // they have joined again
  CHECK(member(store, GUILD, USER));
}

TEST_CASE_FIXTURE(Account, "a deleted role isn't given back by what was told or asked before") {
  constexpr const char* OLD = R"({"user": {"id": "30"}, "roles": ["20", "21"]})";
  SUBCASE("told") {
    const uint32_t change = begin_change(store);
    apply(put_member, OLD, AsOf::taken(store, change));
    hear(store, [&](AsOf as_of) { apply(put_member, OLD, as_of); });
    remove_role(store, GUILD, ROLE, AsOf::now());
    end_change(store, change);
  }
  SUBCASE("asked") {
    const AsOf asked = AsOf::asked(store);
    remove_role(store, GUILD, ROLE, AsOf::now());
    apply(put_member, OLD, asked);
  }
  CHECK(member(store, GUILD, USER)->roles == std::vector<Snowflake>{{21}});
}

}
