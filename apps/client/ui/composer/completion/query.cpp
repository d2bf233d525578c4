#include "ui/composer/completion/query.h"

#include "base/text/characters.h"
#include "base/text/utf8.h"

namespace ui::composer {
namespace {

constexpr size_t LONGEST = 33, SHORTEST_EMOJI_NAME = 2;

bool could_name_emoji(std::string_view name) {
  if (text::length(name) < SHORTEST_EMOJI_NAME) return false;
  while (!name.empty()) {
    const char32_t c = text::take_character(name);
    if (!text::is_letter_or_digit(c) && c != '+' && c != '_') return false;
  }
  return true;
}

}

std::optional<Query> find_query(std::string_view text, size_t cursor) {
  std::string_view rest = text;
  size_t word_start = 0, word_byte = 0;
  for (size_t i = 0; i < cursor; ++i) {
    if (rest.empty()) return {};
    if (!text::is_white_space(text::take_character(rest))) continue;
    word_start = i + 1;
    word_byte = text.size() - rest.size();
  }
  const std::string_view word = text.substr(word_byte, text.size() - rest.size() - word_byte);
  if (word.empty() || !std::string_view("@#:").contains(word.front()) || cursor - word_start > LONGEST) return {};
  const std::string_view name = word.substr(1);
  if (word.front() == ':' && !could_name_emoji(name)) return {};
  return Query{word.front(), word_start, cursor, std::string(name)};
}

}
