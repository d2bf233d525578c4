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

}
