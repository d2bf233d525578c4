/*
 * Finds the end of a JSON value without building anything. past_value walks through brackets in a
 * loop and leaves keys and scalars to the helpers, which return the place behind what they read,
 * or null. Null doesn't prove that the JSON is broken: spaces between tokens, fractions, exponents
 * and more than 64 levels give it too.
 */
#include "base/json/scan.h"

#include <string_view>

namespace json {
namespace {

bool is_hex(char c) {
  return is_digit(c) || ((c | 0x20) >= 'a' && (c | 0x20) <= 'f');
}

// From the letter after the backslash on.
const char* past_escape(const char* at, const char* end) {
  if (end - at < 5) return nullptr;  // the text itself goes on behind it
  if (*at == 'u') return is_hex(at[1]) && is_hex(at[2]) && is_hex(at[3]) && is_hex(at[4]) ? at + 5 : nullptr;
  constexpr std::string_view LETTERS = "\"\\/bfnrt";
  return LETTERS.contains(*at) ? at + 1 : nullptr;
}

const char* past_text(const char* at, const char* end) {
  // plain_end wants the flag, but nothing here uses it. A failed escape makes `at` null, which
  // ends the loop.
  for (bool ascii = true; at; at = past_escape(at + 1, end)) {
    at = plain_end(at, end, ascii);
    if (at == end) return nullptr;
    if (*at == '"') return at + 1;
    if (*at != '\\') return nullptr;
  }
  return nullptr;
}

const char* past_whole(const char* at, const char* end) {
  if (at == end) return nullptr;
  const char* const first = at += *at == '-';
  while (at != end && is_digit(*at)) ++at;
  // A number that touches the end of the text is refused, since more digits could belong to it. So
  // is a leading zero: "0," and "-0," pass, "01," doesn't.
  const bool usual =
      at != first && at != end && *at != '.' && (*at | 0x20) != 'e' && (*first != '0' || at == first + 1);
  return usual ? at : nullptr;
}

const char* past_scalar(const char* at, const char* end) {
  const std::string_view rest(at, end);
  if (rest.starts_with('"')) return past_text(at + 1, end);
  if (rest.starts_with("null") || rest.starts_with("true")) return at + 4;
  if (rest.starts_with("false")) return at + 5;
  return past_whole(at, end);
}

const char* past_key(const char* at, const char* end) {
  if (at == end || *at != '"') return nullptr;
  at = past_text(at + 1, end);
  return at && at != end && *at == ':' ? at + 1 : nullptr;
}

}

const char* past_value(const char* at, const char* end) {
  if (at != end && *at != '{' && *at != '[') return past_scalar(at, end);
  uint64_t objects = 0;  // a bit for each open bracket, the last one lowest
  int depth = 0;
  const auto closes = [&] { return depth > 0 && at != end && *at == (objects & 1 ? '}' : ']'); };
  do {
    const bool object = at != end && *at == '{';
    if (object || (at != end && *at == '[')) {
      // `objects` has 64 bits, so a deeper bracket would push the outermost one out. For `{"a":[`
      // it holds binary 10: the list is lowest, the object above it.
      if (++depth > 64) return nullptr;
      objects = objects << 1 | object;
      ++at;
      if (!closes()) {
        if (object) at = past_key(at, end);
        // This still tests the loop's condition, so a key that failed ends the loop with null.
        continue;
      }
    } else if (!(at = past_scalar(at, end))) {
      return nullptr;
    }

    for (; closes(); ++at) {
      objects >>= 1;
      --depth;
    }
    if (depth == 0) break;
    if (at == end || *at++ != ',') return nullptr;
    if (objects & 1) at = past_key(at, end);
  } while (at);
  return at;
}

}
