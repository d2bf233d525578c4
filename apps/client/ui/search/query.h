#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

// What is typed to search messages: words, and filters like "from:ana".
namespace ui::search {

enum class Filter : uint8_t { From, In, Has, Mentions, Before, During, After, Pinned, AuthorType, Word };

std::string_view prefix_of(Filter);  // "from:"; empty for a word

struct Token {
  Filter kind = Filter::Word;
  std::string_view value;  // within the query; a filter's may be empty
  bool operator==(const Token&) const = default;
};

std::vector<Token> parse_query(std::string_view);

// The token that is being typed. Both texts lie within the query.
struct TypingContext {
  std::string_view base;  // what stands before it
  Filter kind = Filter::Word;
  std::string_view partial;
  bool operator==(const TypingContext&) const = default;
};

TypingContext token_at_end(std::string_view query);

std::string_view without_leading(char sign, std::string_view value);  // the "@" of a person, the "#" of a channel

}
