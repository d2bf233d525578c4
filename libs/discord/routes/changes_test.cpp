#include <doctest/doctest.h>

#include "base/json/parse.h"
#include "discord/routes/changes.h"
#include "discord/routes/channel_settings.h"

namespace discord::routes {

// Stands in for the client's own RightsGuard, which asks the user.
struct RightsGuard {
  static CheckedRights checked() { return {}; }
};

}

using namespace discord::routes;

TEST_CASE("routes: a save holds the changed fields only, and does its changes to what the service has by then") {
  struct Case {
    const char *before, *after, *newest, *sent;
  };
  constexpr Case CASES[] = {
      {R"({"name": "a", "topic": "t", "icon": null})", R"({"name": "a", "topic": null, "icon": null, "banner": null})",
       R"({"name": "b", "topic": "u"})", R"({"banner":null,"topic":null})"},
      {R"({"permissions": "6"})", R"({"permissions": "5"})", R"({"permissions": "14"})", R"({"permissions":"13"})"},
      {R"({"flags": 6})", R"({"flags": 5})", R"({"flags": "8"})", R"({"flags":9})"},
      {R"({"features": ["A", "B"]})", R"({"features": ["A", "C"]})", R"({"features": ["B", "D"]})",
       R"({"features":["D","C"]})"},
      {R"({"features": ["A", "B"]})", R"({"features": ["B", "A"]})", R"({"features": ["A", "B"]})",
       R"({"features":["B","A"]})"},
      {R"({"features": ["A"]})", R"({"features": ["B"]})", "null", R"({"features":["B"]})"},
      {R"({"trigger_metadata": {"limit": 3, "words": ["a"], "raids": false}})",
       R"({"trigger_metadata": {"limit": 4, "words": ["a", "b"], "raids": false}})",
       R"({"trigger_metadata": {"limit": 5, "words": ["c"], "raids": true, "new": 1}})",
       R"({"trigger_metadata":{"limit":4,"new":1,"raids":true,"words":["c","b"]}})"},
      {R"({"actions": [{"type": 1}]})", R"({"actions": [{"type": 2}]})", R"({"actions": [{"type": 3}]})",
       R"({"actions":[{"type":2}]})"},
  };
  for (const auto& [before, after, newest, sent] : CASES) {
    const Changes changes = changed_fields(*json::parse(before), *json::parse(after));
    CHECK(to_text(changes.on(*json::parse(newest))) == sent);
  }
  CHECK_FALSE(changed_fields(*json::parse(R"({"name": "a"})"), *json::parse(R"({"name": "b"})")).needs_newest());
}

TEST_CASE("routes: of a permission entry only the rulings that changed are sent") {
  const PermissionOverwrite before{{7}, false, {0b0001}, {0b0100}}, edited{{7}, false, {0b0010}, {0b0100}};
  // Meanwhile another moderator has denied what is allowed now, and taken back the other denial.
  const PermissionOverwrite now{{7}, false, {0b0001}, {0b1010}};
  CHECK(merged_overwrite(before, edited, now) == PermissionOverwrite{{7}, false, {0b0010}, {0b1000}});
  const Route<> route = set_overwrite({5}, before, edited, RightsGuard::checked());
  CHECK(route.rebase->path == "/channels/5");
  CHECK(to_text(route.rebase->body(
            *json::parse(R"({"permission_overwrites": [{"id": "7", "type": 0, "allow": "1", "deny": "10"}]})"))) ==
        R"({"allow":"2","deny":"8","id":"7","type":0})");
}
