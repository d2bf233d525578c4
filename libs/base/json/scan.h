#pragma once

#ifdef __SSE2__
#include <emmintrin.h>
#endif

#include <bit>
#include <cstddef>
#include <cstdint>
#include <cstring>

// The steps in which reading JSON spends its time.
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

// Whether those letters stand there; both have room for 32.
inline bool begins_with(const char* at, const char* text, uint64_t letters) {
#ifdef __SSE2__
  const auto equal = [&](int from) {
    const __m128i there = _mm_loadu_si128(reinterpret_cast<const __m128i*>(at + from));
    const __m128i wanted = _mm_loadu_si128(reinterpret_cast<const __m128i*>(text + from));
    return uint64_t(uint32_t(_mm_movemask_epi8(_mm_cmpeq_epi8(there, wanted))));
  };
  return ((equal(0) | equal(16) << 16) & letters) == letters;
#else
  return letters >> 32 == 0 && std::memcmp(at, text, std::popcount(letters)) == 0;
#endif
}

// The length of a plain key of less than 32 letters that its colon follows at once; 0: something else comes.
inline size_t short_key(const char* at) {
#ifdef __SSE2__
  for (int from = 0; from < 32; from += 16) {
    const __m128i bytes = _mm_loadu_si128(reinterpret_cast<const __m128i*>(at + from));
    const __m128i usual = _mm_cmpgt_epi8(bytes, _mm_set1_epi8('"'));  // not beyond ASCII either
    const __m128i plain = _mm_andnot_si128(_mm_cmpeq_epi8(bytes, _mm_set1_epi8('\\')), usual);
    if (const uint32_t stops = uint32_t(_mm_movemask_epi8(plain)) ^ 0xFFFF) {
      const int size = from + std::countr_zero(stops);
      return at[size] == '"' && at[size + 1] == ':' ? size_t(size) : 0;
    }
  }
#else
  (void)at;
#endif
  return 0;
}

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
