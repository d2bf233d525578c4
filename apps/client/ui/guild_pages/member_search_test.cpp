#include <doctest/doctest.h>

#include "base/json/parse.h"
#include "ui/guild_pages/member_search.h"

namespace ui::guild_pages {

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
