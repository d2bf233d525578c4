#pragma once

#include "text/markdown/markdown.h"

namespace markdown {

// Emphasis never spans lines, but a spoiler goes on to its end.
struct Spoilers {
  const char* last_bars = nullptr;  // in the text: what opens before them is closed
  uint64_t next = 0;
  std::optional<uint64_t> open{};
};

std::vector<Span> parse_inline(std::string_view line, Spoilers&);

}
