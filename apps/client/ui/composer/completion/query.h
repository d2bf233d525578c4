#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>

namespace ui::composer {

// The word that is being typed after "@", "#" or ":". Positions are counted in characters.
struct Query {
  char trigger = '@';
  size_t start = 0;   // of the trigger
  size_t cursor = 0;  // behind the word
  std::string text;   // without the trigger
  bool operator==(const Query&) const = default;
};
std::optional<Query> find_query(std::string_view text, size_t cursor);

}
