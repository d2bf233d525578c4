#include "shellglue/words_in_drop.h"

#include <utility>

#include "base/text/strings.h"
#include "base/text/utf8.h"

namespace shellglue {

std::string words_in_drop(std::string_view content, bool is_list) {
  std::string words;
  bool is_first = true;
  for (std::string_view line : text::split(content, '\n')) {
    if (line.ends_with('\r')) line.remove_suffix(1);
    if (is_list && (line.empty() || line.starts_with('#') || line.starts_with("file:"))) continue;
    if (!std::exchange(is_first, false)) words += '\n';
    words += line;
  }
  return text::make_utf8(words);
}

}
