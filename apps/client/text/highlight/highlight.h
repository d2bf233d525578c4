#pragma once

#include <cstddef>
#include <cstdint>
#include <string_view>
#include <vector>

namespace highlight {

enum class TokenKind : uint8_t {
  Keyword = 1,
  Type,
  Builtin,
  Function,
  Literal,
  Key,
  Meta,  // preprocessor lines, decorators, hunk headers
  Number,
  String,
  Comment,
  Tag,
  Inserted,
  Deleted,
};

// The palette's code colour for each kind of token; plain text has the first.
constexpr uint8_t CODE_COLOURS[] = {0, 1, 2, 2, 3, 0, 4, 5, 6, 7, 9, 1, 10, 11};
constexpr uint8_t code_colour(TokenKind kind) {
  return CODE_COLOURS[size_t(kind)];
}

struct Span {
  size_t start = 0, end = 0;  // bytes
  TokenKind kind{};
  bool operator==(const Span&) const = default;
};

// The tokens of a code block, in order; the text between them is plain. `language` is the name in the message. Results
// are kept, so it is cheap to ask for the same block in each frame.
std::vector<Span> highlight_code(std::string_view language, std::string_view code);

}
