/*
 * Splits code into tokens in one pass, as the fields of a Language direct. At each position
 * Scanner tries its readers in turn; the first that fits moves at_ past its token and returns
 * true, and add keeps the span if the token has a colour. A byte that no reader takes is plain.
 * The readers share at_, line_start_ and the previous word, and scan moves the spans out at the
 * end, so a Scanner serves one block once.
 */
#include <algorithm>
#include <optional>
#include <string>
#include <utility>

#include "base/text/characters.h"
#include "text/highlight/languages.h"

namespace highlight {
namespace {

constexpr bool is_digit(char c) {
  return '0' <= c && c <= '9';
}
constexpr bool starts_word(char c) {
  return ('a' <= c && c <= 'z') || ('A' <= c && c <= 'Z') || c == '_' || uint8_t(c) >= 0x80;
}
constexpr bool continues_word(char c) {
  return starts_word(c) || is_digit(c);
}

class Scanner {
 public:
  Scanner(const Language& language, std::string_view code) : language_(language), code_(code) {}

  std::vector<Span> scan() {
    while (at_ < code_.size()) {
      const char c = code_[at_];
      // Blanks and punctuation leave the flag set, so in "- c: 1" c still counts as the start of
      // its line.
      if (c == '\n') line_start_ = true;
      // The first reader that fits ends the chain. A reader that returns true must have moved at_,
      // or the loop would never end.
      if (comment() || whole_line(c) || attribute() || decorator(c) || variable(c) || string(c) || number(c) || word(c))
        line_start_ = false;
      else
        ++at_;  // space or punctuation
    }
    return std::move(spans_);
  }

 private:
  // Zero stands for the end of the code, so callers need no bounds check.
  char peek(size_t ahead = 1) const { return at_ + ahead < code_.size() ? code_[at_ + ahead] : '\0'; }
  bool here(std::string_view text) const { return !text.empty() && code_.substr(at_).starts_with(text); }
  size_t line_end(size_t from) const { return std::min(code_.find('\n', from), code_.size()); }
  char next_after_blanks(size_t from) const {
    const size_t next = code_.find_first_not_of(" \t", from);
    return next == code_.npos ? '\0' : code_[next];
  }
  template <class Continues> size_t end_of(size_t from, Continues continues) const {
    while (from < code_.size() && continues(code_[from])) ++from;
    return from;
  }

  bool add(size_t end, TokenKind kind) {
    spans_.push_back({at_, end, kind});
    at_ = end;
    return true;
  }

  bool comment() {
    const auto& [opener, closer] = language_.block_comment;
    if (here(opener)) {
      const size_t end = code_.find(closer, at_ + opener.size());
      return add(end == code_.npos ? code_.size() : end + closer.size(), TokenKind::Comment);
    }
    for (const std::string_view prefix : language_.line_comments)
      if (here(prefix)) return add(line_end(at_), TokenKind::Comment);
    return false;
  }

  bool whole_line(char c) {
    // Blanks may come first: "  #include <x>" is a meta line, but in "x # y" the word has cleared
    // the flag.
    if (!line_start_) return false;
    if (language_.sections && c == '[') return add(line_end(at_), TokenKind::Tag);
    return language_.preprocessor && c == '#' && add(line_end(at_), TokenKind::Meta);
  }

  // "#[…]", "#![…]": up to the bracket that closes the first one.
  bool attribute() {
    if (!language_.attributes_and_macros || !(here("#[") || here("#!["))) return false;
    int depth = 0;
    size_t end = at_;
    for (const size_t stop = line_end(at_); end < stop; ++end) {
      // For "#[a(b[c])]" the depth goes 1, 2, 1, 0, and the token ends there. One still open at
      // the end of its line stops at that point.
      depth += (code_[end] == '[') - (code_[end] == ']');
      if (code_[end] == ']' && depth == 0) return add(end + 1, TokenKind::Meta);
    }
    return add(end, TokenKind::Meta);
  }

  bool decorator(char c) {
    if (!language_.decorators || c != '@' || !starts_word(peek())) return false;
    return add(end_of(at_ + 1, [](char d) { return continues_word(d) || d == '.'; }), TokenKind::Meta);
  }

  bool variable(char c) {
    if (!language_.dollar_variables || c != '$') return false;
    if (peek() != '{') return add(end_of(at_ + 1, continues_word), TokenKind::Literal);
    const size_t end = code_.find_first_of("}\n", at_);
    return add(end == code_.npos ? code_.size() : end + 1, TokenKind::Literal);
  }

  bool string(char c) {
    if (!language_.quotes.contains(c)) return false;
    // A backslash next, or a quote two bytes on, means a character, as in '\n' and 'b'. The 'a of
    // "&'a str" has neither and is passed without a span.
    if (language_.attributes_and_macros && c == '\'' && peek() != '\\' && peek(2) != '\'') {
      at_ = end_of(at_ + 1, continues_word);  // a lifetime
      return true;
    }
    const std::string triple(3, c);
    // Tried before the single quote, or three quotes would read as an empty string and the start
    // of another.
    const bool is_triple = c != '`' && here(triple);
    const size_t end = is_triple ? string_end(at_ + 3, triple) : string_end(at_ + 1, triple.substr(0, 1));
    return add(end, language_.keys && next_after_blanks(end) == ':' ? TokenKind::Key : TokenKind::String);
  }

  size_t string_end(size_t at, std::string_view closer) const {
    // Other strings stop before the newline, so a stray apostrophe colours no more than its line.
    const bool over_lines = closer.size() == 3 || closer == "`" || (language_.attributes_and_macros && closer == "\"");
    while (at < code_.size()) {
      if (code_.substr(at).starts_with(closer)) return at + closer.size();
      if (code_[at] == '\n' && !over_lines) return at;
      // A backslash takes the next byte along, so an escaped quote doesn't close the string. This
      // can step past the end, where the loop stops and the code's size is returned.
      at += code_[at] == '\\' ? 2 : 1;
    }
    return code_.size();
  }

  bool number(char c) {
    if (!is_digit(c) && !(c == '.' && is_digit(peek()))) return false;
    size_t end = at_ + 1;
    // Letters belong to it for the sake of 0x1F, and a dot only before a digit: "1..2" gives 1 and
    // .2. A sign does not, so "1e-5" gives 1e and 5.
    while (end < code_.size() && ((continues_word(code_[end]) && uint8_t(code_[end]) < 0x80) ||
                                  (code_[end] == '.' && end + 1 < code_.size() && is_digit(code_[end + 1]))))
      ++end;
    return add(end, TokenKind::Number);
  }

  bool word(char c) {
    if (!starts_word(c)) return false;
    const size_t end = end_of(at_, [&](char d) { return continues_word(d) || (language_.keys && d == '-'); });
    std::string word(code_.substr(at_, end - at_));
    if (language_.any_case) word = text::lower(word);
    // Done before any return, so that each word, coloured or not, is the previous one for the
    // next. Blanks and punctuation don't change it.
    const std::string previous = std::exchange(previous_word_, word);

    const char next = end < code_.size() ? code_[end] : '\0';
    // The "!" of "println!" joins the token, but in "assert != 1" it belongs to the comparison.
    if (language_.attributes_and_macros && next == '!' && !code_.substr(end).starts_with("!="))
      return add(end + 1, TokenKind::Builtin);
    if (const auto kind = kind_of(word, previous, next_after_blanks(end))) return add(end, *kind);
    at_ = end;
    return true;
  }

  std::optional<TokenKind> kind_of(std::string_view word, std::string_view previous, char next) const {
    // Comes first so that a key wins over a listed word: in YAML "on: 1" starts with a key, not a
    // literal.
    if (language_.keys && line_start_ && (next == ':' || (language_.sections && next == '='))) return TokenKind::Key;
    if (has_word(language_.keywords, word)) return TokenKind::Keyword;
    if (has_word(language_.literals, word)) return TokenKind::Literal;
    if (has_word(language_.types, word)) return TokenKind::Type;
    if (has_word(language_.builtins, word)) return TokenKind::Builtin;
    // Comes after the lists, so "if (" stays a keyword.
    if (has_word(language_.declarators, previous) || (language_.calls && next == '(')) return TokenKind::Function;
    return {};
  }

  const Language& language_;
  std::string_view code_;
  size_t at_ = 0;
  bool line_start_ = true;
  std::string previous_word_;
  std::vector<Span> spans_;
};

}

bool has_word(std::string_view words, std::string_view word) {
  if (word.empty()) return false;
  // Goes on after a hit inside a longer word: in "int in" the first hit for "in" is part of "int".
  for (size_t at = words.find(word); at != words.npos; at = words.find(word, at + 1)) {
    const size_t end = at + word.size();
    if ((at == 0 || words[at - 1] == ' ') && (end == words.size() || words[end] == ' ')) return true;
  }
  return false;
}

std::vector<Span> scan(const Language& language, std::string_view code) {
  return Scanner(language, code).scan();
}

}
