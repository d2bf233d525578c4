#include "ui/search/query.h"

#include <algorithm>

#include "base/text/strings.h"

namespace ui::search {
namespace {

struct Prefix {
  std::string_view text;  // in lower case
  Filter filter;
};
constexpr Prefix PREFIXES[] = {
    {"from:", Filter::From},         {"in:", Filter::In},         {"has:", Filter::Has},
    {"mentions:", Filter::Mentions}, {"before:", Filter::Before}, {"during:", Filter::During},
    {"after:", Filter::After},       {"pinned:", Filter::Pinned}, {"authortype:", Filter::AuthorType},
};

Token token_of(std::string_view word) {
  const auto lower = [](char c) { return c >= 'A' && c <= 'Z' ? char(c - 'A' + 'a') : c; };
  for (const auto& [text, filter] : PREFIXES)
    if (std::ranges::equal(word.substr(0, text.size()), text, {}, lower)) return {filter, word.substr(text.size())};
  return {Filter::Word, word};
}

}

std::vector<Token> parse_query(std::string_view query) {
  std::vector<Token> tokens;
  for (const std::string_view word : text::words(query)) {
    const Token token = token_of(word);
    // After "from: " the next word is the value, unless it is a filter itself.
    if (token.kind == Filter::Word && !tokens.empty() && tokens.back().value.empty())
      tokens.back().value = word;
    else
      tokens.push_back(token);
  }
  return tokens;
}

}
