#include <doctest/doctest.h>

#include "ui/search/query.h"

namespace ui::search {

TEST_CASE("a filter takes the next word for its value, but never another filter") {
  using enum Filter;
  const std::pair<std::string_view, std::vector<Token>> CASES[] = {
      {"from:ana hello", {{From, "ana"}, {Word, "hello"}}},
      {"from: ana hello", {{From, "ana"}, {Word, "hello"}}},
      {"from: in:general", {{From, ""}, {In, "general"}}},
      {"authorType: FROM: ana", {{AuthorType, ""}, {From, "ana"}}},
      {"from has:", {{Word, "from"}, {Has, ""}}},
  };
  for (const auto& [query, tokens] : CASES) {
    CAPTURE(query);
    CHECK(parse_query(query) == tokens);
  }
}

TEST_CASE("the token at the end of a query tells what to suggest") {
  using enum Filter;
  const std::pair<std::string_view, TypingContext> CASES[] = {
      {"", {"", Word, ""}},
      {"soup FROM:ja", {"soup ", From, "ja"}},
      {"soup from: ja", {"soup ", From, "ja"}},
      {"soup from: ", {"soup ", From, ""}},
      {"from: in:", {"from: ", In, ""}},
      {"from:ana ", {"from:ana ", Word, ""}},
      {"from:ana so", {"from:ana ", Word, "so"}},
  };
  for (const auto& [query, typing] : CASES) {
    CAPTURE(query);
    CHECK(token_at_end(query) == typing);
  }
}

}
