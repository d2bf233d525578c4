/*
 * Highlights diffs by their lines and markup by its tags, without word lists. Both functions go
 * forward once through the code and add spans in order. markup goes from one "<" to the next and
 * hands a tag to add_tag, which returns where to go on. A comment, tag or quoted value that is
 * never closed runs to the end of the code.
 */
#include <algorithm>

#include "text/highlight/languages.h"

namespace highlight {
namespace {

constexpr bool is_letter(char c) {
  return ('a' <= c && c <= 'z') || ('A' <= c && c <= 'Z');
}
constexpr bool in_tag_name(char c) {
  return is_letter(c) || ('0' <= c && c <= '9') || c == ':' || c == '-';
}
constexpr bool in_attribute_name(char c) {
  return in_tag_name(c) || c == '_';
}

size_t end_of(std::string_view code, size_t from, bool (*continues)(char)) {
  while (from < code.size() && continues(code[from])) ++from;
  return from;
}

size_t after(std::string_view code, std::string_view closer, size_t from) {
  const size_t at = code.find(closer, from);
  return at == code.npos ? code.size() : at + closer.size();
}

// Colours a tag, from after its "<" to after its ">". Returns where it ends.
size_t add_tag(std::string_view code, size_t at, std::vector<Span>& spans) {
  const auto add = [&](size_t end, TokenKind kind) {
    // No empty span is kept: in "< b>" no name follows the "<".
    if (end > at) spans.push_back({at, end, kind});
    at = end;
  };
  // Skips the mark in "</a>", so that the token is just "a".
  if (at < code.size() && std::string_view("!/?").contains(code[at])) ++at;
  add(end_of(code, at, in_tag_name), TokenKind::Tag);
  while (at < code.size() && code[at] != '>') {
    // A quoted value is taken whole, so a ">" inside it does not end the tag.
    if (code[at] == '"' || code[at] == '\'')
      add(after(code, code.substr(at, 1), at + 1), TokenKind::String);
    else if (is_letter(code[at]))
      add(end_of(code, at, in_attribute_name), TokenKind::Key);
    else
      ++at;
  }
  return std::min(at + 1, code.size());
}

}

std::vector<Span> diff_lines(std::string_view code) {
  std::vector<Span> spans;
  for (size_t start = 0; start < code.size();) {
    // npos is the largest size_t, so a last line without a newline ends with the code.
    const size_t end = std::min(code.find('\n', start), code.size());
    const std::string_view line = code.substr(start, end - start);
    const auto add = [&](TokenKind kind) { spans.push_back({start, end, kind}); };
    // Three signs are tested before one, or "+++ b/x" would count as an inserted line; "++ y"
    // does.
    if (line.starts_with("+++") || line.starts_with("---") || line.starts_with("@@"))
      add(TokenKind::Meta);
    else if (line.starts_with('+'))
      add(TokenKind::Inserted);
    else if (line.starts_with('-'))
      add(TokenKind::Deleted);
    start = end + 1;
  }
  return spans;
}

std::vector<Span> markup(std::string_view code) {
  std::vector<Span> spans;
  for (size_t at = code.find('<'); at != code.npos; at = code.find('<', at)) {
    if (code.substr(at).starts_with("<!--")) {
      const size_t end = after(code, "-->", at);
      spans.push_back({at, end, TokenKind::Comment});
      at = end;
    } else {
      at = add_tag(code, at + 1, spans);
    }
  }
  return spans;
}

}
