#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace toolkit {
class Context;
}

// Words are looked up on a thread of its own: one that was never seen counts as right until the answer comes, with a
// new frame.
namespace spellcheck {

void start(const toolkit::Context&);  // once

struct Range {
  size_t begin = 0, end = 0;  // bytes
  bool operator==(const Range&) const = default;
};
// Words that touch what is still being typed are left out. Empty while the user has the check switched off.
std::vector<Range> misspelled_ranges(std::string_view text, std::optional<Range> being_typed = {});

std::optional<std::vector<std::string>> suggestions(const std::string& word);  // none: still being looked for
void request_suggestions(const std::string& word);
void add_word(const std::string& word);  // to the user's own

}
