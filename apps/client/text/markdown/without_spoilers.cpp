#include "text/markdown/without_spoilers.h"

#include <algorithm>

#include "text/i18n.h"

namespace markdown {
namespace {

constexpr std::string_view BARS = "||", FENCE = "```";

// The length of what begins here and has no spoiler in it: an escaped sign, code (whose bars mean "or"), or one sign.
size_t literal_length(std::string_view text) {
  if (text.starts_with('\\')) return 2;
  if (!text.starts_with('`')) return 1;
  const std::string_view mark = text.substr(0, std::min(text.find_first_not_of('`'), FENCE.size()));
  if (mark != FENCE) text = text.substr(0, text.find('\n'));  // only a block of code goes on in the next line
  const size_t close = text.find(mark, mark.size());
  return close == text.npos ? mark.size() : close + mark.size();
}

size_t find_bars(std::string_view text, size_t from) {
  for (size_t at = from; at < text.size(); at += literal_length(text.substr(at)))
    if (text.substr(at).starts_with(BARS)) return at;
  return text.npos;
}

}

std::string without_spoilers(std::string_view text) {
  std::string shown;
  for (size_t open; (open = find_bars(text, 0)) != text.npos;) {
    const size_t inside = open + BARS.size();
    const std::string_view line = text.substr(0, text.find('\n', inside));
    if (line.find(BARS, inside) == line.npos) {  // a spoiler ends in its line
      shown += text.substr(0, inside);
      text.remove_prefix(inside);
      continue;
    }
    shown.append(text.substr(0, open)).append("[").append(i18n::translate("SPOILER")).append("]");
    const size_t close = find_bars(line, inside);
    text.remove_prefix(close == line.npos ? line.size() : close + BARS.size());
  }
  return shown.append(text);
}

}
