#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

// What the user types to search messages: words, and filters like "from:ana".
namespace ui::search {

enum class Filter : uint8_t { From, In, Has, Mentions, Before, During, After, Pinned, AuthorType, Word };

std::string_view prefix_of(Filter);  // "from:"; empty for a word

struct Token {
  Filter kind = Filter::Word;
  std::string_view value;  // part of the query; a filter's may be empty
  bool operator==(const Token&) const = default;
};

std::vector<Token> parse_query(std::string_view);

// The token that is being typed. Both texts are parts of the query.
struct TypingContext {
  std::string_view base;  // the text before it
  Filter kind = Filter::Word;
  std::string_view partial;
  bool operator==(const TypingContext&) const = default;
};

TypingContext token_at_end(std::string_view query);

std::string_view without_leading(char sign, std::string_view value);  // drops a person's "@" or a channel's "#"

}
