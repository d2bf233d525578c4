/*
 * Cuts, filters and rewrites short texts such as names, codes and file names. Where characters
 * matter, the functions walk the text with take_character(), which takes one character off the
 * front of the view; split(), has_ending(), printable_start() and hex() work on bytes. The views
 * from split() and words() point into the given text, which must outlive them.
 */
#include "base/text/strings.h"

#include <algorithm>
#include <stdexcept>

#include <sys/random.h>

#include "base/text/characters.h"
#include "base/text/utf8.h"

namespace text {
namespace {

bool is_ascii_letter_or_digit(char32_t c) {
  return (c >= '0' && c <= '9') || (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z');
}

}

std::vector<std::string_view> split(std::string_view text, char at) {
  std::vector<std::string_view> parts;
  // Each turn drops a part and its separator, so what is left at the end is the last part, even
  // when empty: "a," gives "a" and "". An empty text gives one empty part.
  for (size_t end; (end = text.find(at)) != text.npos; text.remove_prefix(end + 1))
    parts.push_back(text.substr(0, end));
  parts.push_back(text);
  return parts;
}

std::vector<std::string_view> words(std::string_view text) {
  std::vector<std::string_view> words;
  const char* start = nullptr;
  while (!text.empty()) {
    // Kept before take_character() moves the view, because a word ends where the white space
    // begins, not behind it.
    const char* const at = text.data();
    const bool space = is_white_space(take_character(text));
    if (!space && !start) start = at;
    if (space && start) words.emplace_back(start, at);
    if (space) start = nullptr;
  }
  if (start) words.emplace_back(start, text.data());
  return words;
}

std::string keep(std::string_view text, bool (*wanted)(char32_t)) {
  std::string kept;
  while (!text.empty()) {
    const char32_t character = take_character(text);
    if (wanted(character)) append_utf8(kept, character);
  }
  return kept;
}

std::string initials(std::string_view name, size_t most_words) {
  std::string letters;
  for (std::string_view word : words(name)) {
    if (most_words-- == 0) break;
    append_utf8(letters, take_character(word));
  }
  return letters;
}

std::string emoji_name(std::string_view file_name) {
  std::string name;
  while (!file_name.empty()) {
    const char32_t character = take_character(file_name);
    // One '_' for each character, so a letter of two bytes doesn't become two of them.
    name += is_ascii_letter_or_digit(character) ? char(character) : '_';
  }
  return name;
}

std::string first_letters_or_digits(std::string_view text, size_t count) {
  std::string first;
  while (!text.empty() && count > 0) {
    const char32_t character = take_character(text);
    if (!is_letter_or_digit(character)) continue;
    append_utf8(first, character);
    --count;
  }
  return first;
}

std::string without_number_separators(std::string_view text) {
  return keep(text, [](char32_t c) { return c != ' ' && c != '\'' && c != ',' && c != 0xA0 && c != 0x202F; });
}

std::string without_spaces_and_dashes(std::string_view text) {
  return keep(text, [](char32_t c) { return c != '-' && !is_white_space(c); });
}

std::string channel_name(std::string_view typed) {
  std::string name;
  while (!typed.empty()) {
    const char32_t character = take_character(typed);
    append_utf8(name, is_white_space(character) ? U'-' : character);
  }
  return lower(name);
}

bool has_ending(std::string_view name, std::span<const std::string_view> endings) {
  return std::ranges::any_of(endings, [name](std::string_view ending) {
    // Only the name is lowered, so the endings must be given in lower case. The size check keeps
    // the subtraction from wrapping around when the name is shorter.
    return name.size() >= ending.size() && lower(name.substr(name.size() - ending.size())) == ending;
  });
}

std::string label_of_words(std::string_view words) {
  std::string label(words);
  std::ranges::replace(label, '_', ' ');
  return upper_first(label);
}

std::string printable_start(std::string_view bytes, size_t n) {
  std::string start(bytes.substr(0, n));
  std::ranges::replace_if(start, [](char c) { return c <= 32 || c == 127; }, '.');
  return start;
}

std::string hex(std::string_view bytes) {
  std::string digits;
  digits.reserve(2 * bytes.size());
  // As uint8_t the byte can't be negative, so both indexes stay within 0 to 15: 0xAB gives "a" and
  // "b".
  for (const uint8_t byte : bytes) (digits += "0123456789abcdef"[byte >> 4]) += "0123456789abcdef"[byte & 15];
  return digits;
}

std::string random_hex(size_t bytes) {
  std::string random(bytes, '\0');
  // getentropy() refuses more than 256 bytes in one call, which ends in this exception too.
  if (getentropy(random.data(), bytes) != 0) throw std::runtime_error("no random bytes");
  return hex(random);
}

}
