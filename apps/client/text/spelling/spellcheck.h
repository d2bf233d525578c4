#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace toolkit {
class Context;
}

// Spell checking. Words are looked up on a thread of its own. A new word counts as correct until the answer arrives,
// which requests a frame.
namespace spellcheck {

void start(const toolkit::Context&);  // once

struct Range {
  size_t begin = 0, end = 0;  // bytes
  bool operator==(const Range&) const = default;
};
// Words that touch `being_typed` are left out. Empty while the user has the check switched off.
std::vector<Range> misspelled_ranges(std::string_view text, std::optional<Range> being_typed = {});

std::optional<std::vector<std::string>> suggestions(const std::string& word);  // none: not found yet
void request_suggestions(const std::string& word);
void add_word(const std::string& word);  // to the user's own dictionary

}
