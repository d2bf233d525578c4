#pragma once

#ifdef __SSE2__
#include <emmintrin.h>
#endif

#include <bit>
#include <cstdint>

// The two steps in which reading JSON spends its time.
namespace json {

inline const char* after_space(const char* at, const char* end) {
  while (at != end && (*at == ' ' || *at == '\n' || *at == '\r' || *at == '\t')) ++at;
  return at;
}

// The first quote, backslash or control character. Clears `ascii` when something beyond ASCII stands before it.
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

}
