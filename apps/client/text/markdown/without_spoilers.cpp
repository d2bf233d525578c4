#include "text/markdown/without_spoilers.h"

#include <algorithm>

#include "text/i18n.h"

namespace markdown {

std::string without_spoilers(std::string_view text) {
  std::string shown;
  for (size_t open; (open = std::min(text.find("||"), text.find('`'))) != text.npos;) {
    shown += text.substr(0, open);
    text.remove_prefix(open);
    const bool is_code = text.starts_with('`');  // whose bars mean "or"
    const std::string_view mark = text.substr(0, is_code ? text.find_first_not_of('`') : 2);
    const size_t close = text.find(mark, mark.size());
    const size_t end = close == text.npos ? mark.size() : close + mark.size();
    if (is_code || close == text.npos)
      shown += text.substr(0, end);
    else
      shown += "[" + std::string(i18n::translate("SPOILER")) + "]";
    text.remove_prefix(end);
  }
  return shown.append(text);
}

}
