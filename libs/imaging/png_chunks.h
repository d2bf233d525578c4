#pragma once

#include <optional>
#include <string_view>

#include "imaging/bytes.h"

// The pieces of a PNG file. Private to this library.
namespace imaging {

inline constexpr std::string_view PNG_SIGNATURE("\x89PNG\r\n\x1A\n", 8);

struct PngChunk {
  std::string_view type, content;
  std::string_view whole;  // with length and checksum
};

// Removes the next chunk from `file` and returns it. None: the file has ended or is incomplete.
inline std::optional<PngChunk> take_png_chunk(std::string_view& file) {
  constexpr size_t AROUND = 12;  // length, type, checksum
  if (file.size() < AROUND) return {};
  const size_t length = big32(file, 0);
  if (length > file.size() - AROUND) return {};
  const PngChunk chunk{file.substr(4, 4), file.substr(8, length), file.substr(0, length + AROUND)};
  file.remove_prefix(length + AROUND);
  return chunk;
}

}
