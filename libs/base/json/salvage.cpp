#include "base/json/salvage.h"

#include <string>

#include "base/json/parse.h"

namespace json {
namespace {

constexpr int DEEPEST = 8;

// Returns where the first member ends: at a comma, a line's end or the closing brace, whichever comes first outside its
// value. A string ends with its line at the latest, so that a missing quotation mark doesn't swallow the rest.
size_t member_end(std::string_view text) {
  bool in_string = false;
  int depth = 0;
  for (size_t at = 0; at < text.size(); ++at) {
    const char letter = text[at];
    if (letter == '\n') in_string = false;
    if (letter == '"') in_string = !in_string;
    if (in_string) {
      at += letter == '\\';
      continue;
    }
    if (depth == 0 && (letter == ',' || letter == '\n' || letter == '}')) return at;
    if (letter == '{' || letter == '[') ++depth;
    if (depth > 0 && (letter == '}' || letter == ']')) --depth;
  }
  return text.size();
}

Value salvage_object(std::string_view text, int depth) {
  Value kept = object({});
  for (size_t end = text.find('{'); end < text.size() && depth < DEEPEST;) {
    text.remove_prefix(end + 1);
    end = member_end(text);
    const std::string_view member = text.substr(0, end);
    const size_t brace = member.find('{');
    auto read = parse("{" + std::string(member) + "}");
    const bool is_whole = read.has_value();
    if (!is_whole && brace != member.npos) read = parse("{" + std::string(member.substr(0, brace)) + "{}}");
    if (!read) continue;
    for (const auto& [key, value] : read->members())
      kept.set(key, is_whole ? value : salvage_object(member.substr(brace), depth + 1));
  }
  return kept;
}

}

Value salvage(std::string_view text) {
  auto whole = parse(text);
  return whole ? std::move(*whole) : salvage_object(text, 0);
}

}
