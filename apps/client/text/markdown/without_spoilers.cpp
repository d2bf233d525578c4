#include "text/markdown/without_spoilers.h"

#include <algorithm>

#include "text/i18n.h"

namespace markdown {
namespace {

constexpr std::string_view BARS = "||", FENCE = "```";

// The length of the next part that can't begin a spoiler: an escaped character, code (where "||" means "or"), or one
// character.
size_t literal_length(std::string_view text) {
  if (text.starts_with('\\')) return 2;
  if (!text.starts_with('`')) return 1;
  const std::string_view mark = text.substr(0, std::min(text.find_first_not_of('`'), FENCE.size()));
  if (mark != FENCE) text = text.substr(0, text.find('\n'));  // only a code block goes on in the next line
  const size_t close = text.find(mark, mark.size());
  return close == text.npos ? mark.size() : close + mark.size();
}

}

size_t find_spoiler_bars(std::string_view text, size_t from) {
  for (size_t at = from; at < text.size(); at += literal_length(text.substr(at)))
    if (text.substr(at).starts_with(BARS)) return at;
  return text.npos;
}

std::string without_spoilers(std::string_view text) {
  std::string shown;
  while (true) {
    const size_t open = find_spoiler_bars(text, 0);
    const size_t close = open == text.npos ? open : find_spoiler_bars(text, open + BARS.size());
    if (close == text.npos) return shown.append(text);
    shown.append(text.substr(0, open)).append("[").append(i18n::translate("SPOILER")).append("]");
    text.remove_prefix(close + BARS.size());
  }
}

}
