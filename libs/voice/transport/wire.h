#pragma once

#include <cstdint>
#include <string>
#include <string_view>

// Numbers as packets hold them, the high byte first. The caller has checked the length.
namespace voice {

inline uint8_t read_u8(std::string_view bytes, size_t at) {
  return uint8_t(bytes[at]);
}
inline uint16_t read_u16(std::string_view bytes, size_t at) {
  return uint16_t(read_u8(bytes, at) << 8 | read_u8(bytes, at + 1));
}
inline uint32_t read_u32(std::string_view bytes, size_t at) {
  return uint32_t(read_u16(bytes, at)) << 16 | read_u16(bytes, at + 2);
}

inline void append_u16(std::string& bytes, uint16_t number) {
  bytes += {char(number >> 8), char(number)};
}
inline void append_u32(std::string& bytes, uint32_t number) {
  append_u16(bytes, uint16_t(number >> 16));
  append_u16(bytes, uint16_t(number));
}

}
