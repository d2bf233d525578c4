#include <doctest/doctest.h>

#include "discord/routes/building.h"

using namespace discord::routes;

TEST_CASE("routes: a text from outside can't lead a path elsewhere") {
  const std::pair<std::string_view, std::string_view> cases[] = {
      {"a/../b?c#d", "/invites/a%2F..%2Fb%3Fc%23d?from=a%2F..%2Fb%3Fc%23d"},
      {"x&admin=1", "/invites/x%26admin%3D1?from=x%26admin%3D1"},
      {"{}", "/invites/%7B%7D?from=%7B%7D"},
      {"@me", "/invites/%40me?from=%40me"},
      {"", "/invites/..?from="},  // which the API client refuses
      {".", "/invites/..?from=."}};
  for (const auto& [text, expected] : cases) CHECK(path("/invites/{}?from={}", text, text).text == expected);
}

TEST_CASE("routes: a query leaves out what isn't given and repeats a list") {
  const std::optional<Snowflake> none, after = Snowflake{7};
  CHECK(path("/bans?after={}", none).text == "/bans");
  CHECK(path("/bans?before={}&limit={}&after={}", none, 50, after).text == "/bans?limit=50&after=7");
  CHECK(path("/games?id={}&all={}", std::vector<Snowflake>{{1}, {2}}, true).text == "/games?id=1&id=2&all=true");
}
