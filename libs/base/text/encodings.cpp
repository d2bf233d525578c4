/*
 * Converts between bytes and their base64 or percent forms. All of it works byte by byte, so a
 * character beyond ASCII becomes several %XX, and decoded results needn't be valid UTF-8. Only
 * reading base64 can fail; the percent decoders keep what they can't read.
 */
#include "base/text/encodings.h"

#include <algorithm>
#include <array>
#include <cstdint>

namespace text {
namespace {

constexpr std::string_view BASE64 = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";

// Maps each byte to its six bits, or to -1 if it belongs to neither alphabet. The two alphabets
// differ only in the signs for 62 and 63, so one table reads both.
constexpr auto BASE64_VALUES = [] {
  std::array<int8_t, 256> values;
  values.fill(-1);
  for (size_t i = 0; i < BASE64.size(); ++i) values[uint8_t(BASE64[i])] = int8_t(i);
  values['-'] = 62;
  values['_'] = 63;
  return values;
}();

bool is_letter_or_digit(uint8_t c) {
  return (c >= '0' && c <= '9') || (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z');
}

void append_percent(std::string& text, uint8_t byte) {
  constexpr char DIGITS[] = "0123456789ABCDEF";
  ((text += '%') += DIGITS[byte >> 4]) += DIGITS[byte & 15];
}

int hex_value(char c) {
  return c >= '0' && c <= '9'   ? c - '0'
         : c >= 'a' && c <= 'f' ? c - 'a' + 10
         : c >= 'A' && c <= 'F' ? c - 'A' + 10
                                : -1;
}

}

std::string base64(std::string_view bytes) {
  std::string text;
  text.reserve((bytes.size() + 2) / 3 * 4);
  for (size_t at = 0; at < bytes.size(); at += 3) {
    const std::string_view group = bytes.substr(at, 3);
    uint32_t bits = 0;
    for (size_t i = 0; i < 3; ++i) bits = bits << 8 | (i < group.size() ? uint8_t(group[i]) : 0);
    // A group of n bytes fills n + 1 digits, and "=" takes the place of the others. "M" is 0x4D,
    // which gives the digits 19 and 16 and so "TQ==".
    for (size_t i = 0; i < 4; ++i) text += i <= group.size() ? BASE64[bits >> (18 - 6 * i) & 63] : '=';
  }
  return text;
}

std::optional<std::string> from_base64(std::string_view text) {
  for (int i = 0; i < 2 && text.ends_with('='); ++i) text.remove_suffix(1);
  // A single digit left over holds six bits, too few for a byte.
  if (text.size() % 4 == 1) return {};
  std::string bytes;
  bytes.reserve(text.size() * 3 / 4);
  uint32_t bits = 0;
  int held = 0;
  for (const uint8_t c : text) {
    if (BASE64_VALUES[c] < 0) return {};
    // Bits already used are never cleared. They move up and out, and the cast to char below keeps
    // only the lowest eight. What is held at the end, less than a byte, is ignored.
    bits = bits << 6 | uint32_t(BASE64_VALUES[c]);
    held += 6;
    if (held < 8) continue;
    held -= 8;
    bytes += char(bits >> held);
  }
  return bytes;
}

std::string percent_encode(std::string_view text, std::string_view plain) {
  std::string encoded;
  for (const char c : text) {
    if (is_letter_or_digit(c) || plain.contains(c))
      encoded += c;
    else
      append_percent(encoded, c);
  }
  return encoded;
}

std::string percent_decode(std::string_view text) {
  std::string decoded;
  for (size_t i = 0; i < text.size(); ++i) {
    // Both digits must be there, so "100%" and "%2" stay as they are.
    const bool whole =
        text[i] == '%' && i + 2 < text.size() && hex_value(text[i + 1]) >= 0 && hex_value(text[i + 2]) >= 0;
    decoded += whole ? char(hex_value(text[i + 1]) << 4 | hex_value(text[i + 2])) : text[i];
    // Skips the two digits, and the decoded byte isn't read again: "%2541" becomes "%41", not "A".
    if (whole) i += 2;
  }
  return decoded;
}

std::string form_encode(std::string_view text) {
  // Spaces are let through here to become plus signs below. A real plus is "%2B" by then, so the
  // two can't be confused.
  std::string encoded = percent_encode(text, "*-._ ");
  std::ranges::replace(encoded, ' ', '+');
  return encoded;
}

std::string form_decode(std::string_view text) {
  std::string spaced(text);
  // Must come before decoding, or a plus that was sent as "%2B" would turn into a space.
  std::ranges::replace(spaced, '+', ' ');
  return percent_decode(spaced);
}

// A "%" stays unless it is in `unsafe`, so "a%20b" isn't encoded a second time.
std::string percent_escape(std::string_view text, std::string_view unsafe) {
  std::string encoded;
  for (const char c : text) {
    if (c >= 32 && c <= 126 && !unsafe.contains(c))
      encoded += c;
    else
      append_percent(encoded, c);
  }
  return encoded;
}

}
