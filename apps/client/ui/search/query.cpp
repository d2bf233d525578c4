#include "ui/search/query.h"

#include <algorithm>

#include "base/text/strings.h"

namespace ui::search {
namespace {

struct Prefix {
  std::string_view text;
  Filter filter;
};
constexpr Prefix PREFIXES[] = {
    {"from:", Filter::From},         {"in:", Filter::In},         {"has:", Filter::Has},
    {"mentions:", Filter::Mentions}, {"before:", Filter::Before}, {"during:", Filter::During},
    {"after:", Filter::After},       {"pinned:", Filter::Pinned}, {"authorType:", Filter::AuthorType},
};

Token token_of(std::string_view word) {
  const auto lower = [](char c) { return c >= 'A' && c <= 'Z' ? char(c - 'A' + 'a') : c; };
  for (const auto& [text, filter] : PREFIXES)
    if (std::ranges::equal(word.substr(0, text.size()), text, {}, lower, lower))
      return {filter, word.substr(text.size())};
  return {Filter::Word, word};
}

}

std::string_view prefix_of(Filter filter) {
  return filter == Filter::Word ? "" : std::ranges::find(PREFIXES, filter, &Prefix::filter)->text;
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

TypingContext token_at_end(std::string_view query) {
  const auto words = text::words(query);
  if (words.empty()) return {.base = query};
  const auto before = [&](std::string_view word) { return query.substr(0, size_t(word.data() - query.data())); };
  const std::string_view last = words.back();
  const Token token = token_of(last);
  const bool is_ended = before(last).size() + last.size() < query.size();
  if (is_ended && !token.value.empty()) return {.base = query};
  if (token.kind == Filter::Word && words.size() > 1) {
    const std::string_view earlier = words[words.size() - 2];
    if (const Token filter = token_of(earlier); filter.value.empty()) return {before(earlier), filter.kind, last};
  }
  return {before(last), token.kind, token.value};
}

std::string_view without_leading(char sign, std::string_view value) {
  return value.substr(std::min(value.find_first_not_of(sign), value.size()));
}

}
