#include <doctest/doctest.h>

#include "ui/guild_pages/member_search.h"

namespace ui::guild_pages {

TEST_CASE("members are searched by id only when the text is a long number") {
  const std::pair<const char*, const char*> CASES[] = {
      {"  ", "{}"},
      {" 123456789012345 ", R"({"user_id":{"or_query":["123456789012345"]}})"},
      {"12345678901234", R"({"usernames":{"or_query":["12345678901234"]}})"},
      {"12345678901234567x", R"({"usernames":{"or_query":["12345678901234567x"]}})"},
  };
  for (const auto& [text, selection] : CASES)
    CHECK(to_text(member_search_body({.text = text})["and_query"]) == selection);
}

TEST_CASE("a search goes on behind the last member shown, where its order allows that") {
  const FoundMember last{.user = {.id = {7}}, .joined_ms = 5000};
  const auto body = [&](uint32_t sort) {
    return to_text(member_search_body({.sort = sort, .limit = 12, .last_shown = &last}));
  };
  CHECK(body(1) ==
        R"({"and_query":{},"before":{"guild_joined_at":5000,"user_id":"7"},"limit":12,"or_query":{},"sort":1})");
  CHECK(body(2).starts_with(R"({"after":{"guild_joined_at":5000,"user_id":"7"},"and_query":{},"limit")"));
  CHECK(body(3) == R"({"and_query":{},"limit":12,"or_query":{},"sort":3})");
}

TEST_CASE("of found members, what can be read is kept") {
  const auto members = found_members(*json::parse(R"({"members": [
      {"member": {"user": null, "nick": "nobody"}},
      {"member": {"user": {"id": "7", "username": "ana"}, "nick": "Ana", "roles": ["1", "+2", "x", "", 3, -4],
                  "joined_at": "1970-01-01T00:00:05+00:00"}, "source_invite_code": "abc", "join_source_type": 5},
      {"member": {"user": {"id": "8", "username": "bo"}, "joined_at": "soon", "source_invite_code": "misplaced"},
       "join_source_type": 1.5}]})"));
  REQUIRE(members.size() == 2);
  CHECK(members[0].nick == "Ana");
  CHECK(members[0].roles == std::vector<discord::model::Snowflake>{{1}, {2}, {3}});
  CHECK(members[0].joined_ms == 5000);
  CHECK(members[0].invite_code == "abc");
  CHECK(members[0].join_source == 5);
  CHECK(members[1].invite_code.empty());
  CHECK_FALSE(members[1].joined_ms);
  CHECK_FALSE(members[1].join_source);
}

}
