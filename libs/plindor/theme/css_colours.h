#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

namespace plindor::theme {

struct Rgba {  // as written: not premultiplied
  uint8_t red = 0, green = 0, blue = 0, alpha = 255;
  bool operator==(const Rgba&) const = default;
};

// Reads hexadecimal colours, and rgb() and hsl() in both syntaxes, also with calc() inside. The only names are white,
// black and transparent.
std::optional<Rgba> parse_color(std::string_view value);

}
