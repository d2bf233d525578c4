/*
 * Puts numbers together from single bytes, so neither the processor's byte order nor the alignment
 * in the file matters.
 */
#pragma once

#include <cstdint>
#include <string_view>

// Numbers inside files. The caller has checked that there are enough bytes.
namespace imaging {

inline uint8_t byte_at(std::string_view bytes, size_t at) {
  // The cast comes before any widening: where char is signed, 0xFF would otherwise become
  // 0xFFFFFFFF.
  return uint8_t(bytes[at]);
}
inline uint32_t little16(std::string_view bytes, size_t at) {
  return uint32_t(byte_at(bytes, at)) | uint32_t(byte_at(bytes, at + 1)) << 8;
}
inline uint32_t little32(std::string_view bytes, size_t at) {
  return little16(bytes, at) | little16(bytes, at + 2) << 16;
}
inline uint32_t big16(std::string_view bytes, size_t at) {
  return uint32_t(byte_at(bytes, at)) << 8 | uint32_t(byte_at(bytes, at + 1));
}
inline uint32_t big32(std::string_view bytes, size_t at) {
  return big16(bytes, at) << 16 | big16(bytes, at + 2);
}

}
