#pragma once

#include "text/markdown/markdown.h"

namespace markdown {

// Parses one line of a message. Emphasis ends with the line, but a spoiler may go on in the next ones.
struct Spoilers {
  const char* last_bars = nullptr;  // the last "||" of the text: a spoiler that opens before it is closed
  uint64_t next = 0;
  std::optional<uint64_t> open{};
};

std::vector<Span> parse_inline(std::string_view line, Spoilers&);

}
