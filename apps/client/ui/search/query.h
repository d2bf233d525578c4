#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

// What is typed to search messages: words, and filters like "from:ana".
namespace ui::search {

enum class Filter : uint8_t { From, In, Has, Mentions, Before, During, After, Pinned, AuthorType, Word };

struct Token {
  Filter kind = Filter::Word;
  std::string_view value;  // within the query; a filter's may be empty
  bool operator==(const Token&) const = default;
};

std::vector<Token> parse_query(std::string_view);

}
