#include <doctest/doctest.h>

#include "base/json/value.h"
#include "discord/routes/members.h"

using namespace discord::routes;

TEST_CASE("members are searched by id only when the text is a long number") {
  const std::pair<const char*, const char*> CASES[] = {
      {"  ", "{}"},
      {" 123456789012345 ", R"({"user_id":{"or_query":["123456789012345"]}})"},
      {"12345678901234", R"({"usernames":{"or_query":["12345678901234"]}})"},
      {"12345678901234567x", R"({"usernames":{"or_query":["12345678901234567x"]}})"},
  };
  for (const auto& [text, selection] : CASES)
    CHECK(to_text((*search_members({}, {.text = text}).body)["and_query"]) == selection);
}

TEST_CASE("a search goes on behind the last member shown, where its order allows that") {
  const MemberSearch::Row last{.user = {7}, .joined_ms = 5000};
  const auto body = [&](uint32_t sort) {
    return to_text(*search_members({}, {.sort = sort, .limit = 12, .last_shown = last}).body);
  };
  CHECK(body(1) ==
        R"({"and_query":{},"before":{"guild_joined_at":5000,"user_id":"7"},"limit":12,"or_query":{},"sort":1})");
  CHECK(body(2).starts_with(R"({"after":{"guild_joined_at":5000,"user_id":"7"},"and_query":{},"limit")"));
  CHECK(body(3) == R"({"and_query":{},"limit":12,"or_query":{},"sort":3})");
}
