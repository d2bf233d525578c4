#pragma once

#include "text/markdown/markdown.h"

namespace markdown {

// Emphasis never spans lines. Spoilers that open take the next number.
std::vector<Span> parse_inline(std::string_view line, uint64_t& next_spoiler);

}
