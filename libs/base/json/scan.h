#pragma once

#ifdef __SSE2__
#include <emmintrin.h>
#endif

#include <bit>
#include <cstddef>
#include <cstdint>
#include <cstring>

// The steps of reading JSON that take the most time.
namespace json {

inline bool is_digit(char c) {
  return c >= '0' && c <= '9';
}

inline const char* after_space(const char* at, const char* end) {
  while (at != end && (*at == ' ' || *at == '\n' || *at == '\r' || *at == '\t')) ++at;
  return at;
}

// Finds the first quote, backslash or control character. Clears `ascii` if there is anything beyond ASCII before it.
inline const char* plain_end(const char* at, const char* end, bool& ascii) {
#ifdef __SSE2__
  const __m128i quote = _mm_set1_epi8('"'), backslash = _mm_set1_epi8('\\'), last_control = _mm_set1_epi8(0x1F);
  for (; end - at >= 16; at += 16) {
    const __m128i bytes = _mm_loadu_si128(reinterpret_cast<const __m128i*>(at));
    const __m128i control = _mm_cmpeq_epi8(_mm_min_epu8(bytes, last_control), bytes);
    const __m128i stops =
        _mm_or_si128(_mm_or_si128(_mm_cmpeq_epi8(bytes, quote), _mm_cmpeq_epi8(bytes, backslash)), control);
    const uint32_t stop = _mm_movemask_epi8(stops), beyond = _mm_movemask_epi8(bytes);
    if (stop) {
      const int place = std::countr_zero(stop);
      if (beyond & ((1u << place) - 1)) ascii = false;
      return at + place;
    }
    if (beyond) ascii = false;
  }
#endif
  for (; at != end && *at != '"' && *at != '\\' && uint8_t(*at) >= 0x20; ++at) {
    if (uint8_t(*at) >= 0x80) ascii = false;
  }
  return at;
}

// Compares 32 letters, except those whose bit is set in `others` (lowest bit: first letter).
inline bool same_letters(const char* one, const char* other, uint32_t others) {
#ifdef __SSE2__
  const auto equal = [&](int from) {
    const __m128i left = _mm_loadu_si128(reinterpret_cast<const __m128i*>(one + from));
    const __m128i right = _mm_loadu_si128(reinterpret_cast<const __m128i*>(other + from));
    return uint32_t(_mm_movemask_epi8(_mm_cmpeq_epi8(left, right)));
  };
  return (equal(0) | equal(16) << 16 | others) == 0xFFFFFFFF;
#else
  return std::memcmp(one, other, size_t(std::countr_zero(uint64_t(others) | uint64_t(1) << 32))) == 0;
#endif
}

// The next eight characters as a number, when all are digits.
inline bool eight_digits(const char* at, uint32_t& number) {
  uint64_t text;
  std::memcpy(&text, at, 8);
  constexpr uint64_t HIGH = 0xF0F0F0F0F0F0F0F0, ZEROS = 0x3030303030303030;
  if ((text & HIGH) != ZEROS || ((text + 0x0606060606060606) & HIGH) != ZEROS) return false;
  // Neighbours join to pairs, pairs to fours, fours to the whole.
  text = (text - ZEROS) * 10 + ((text - ZEROS) >> 8);
  text =
      ((text & 0x000000FF000000FF) * 0x000F424000000064 + ((text >> 16) & 0x000000FF000000FF) * 0x0000271000000001) >>
      32;
  number = uint32_t(text);
  return true;
}

}
