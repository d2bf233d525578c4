#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

// The standard emoji, their names and their skin tones. Every look-up ignores variation selectors. A returned
// string_view is valid as long as the program runs.
namespace emoji {

struct Entry {
  std::string_view text;
  std::string_view shortcode;  // the service's, without colons
  std::string_view names;      // separated by spaces
  std::string_view keywords;
};

struct Category {
  const char* name;  // a key of i18n
  std::span<const Entry> entries;
};

std::span<const Category> categories();  // in the picker's order

std::optional<std::string_view> find_by_name(std::string_view name);              // "smile"
std::optional<std::string_view> emoji_for_shortcode(std::string_view shortcode);  // ":thumbsup:", "+1"
std::optional<std::string_view> shortcode_for(std::string_view emoji);
std::optional<std::string_view> with_skin_tone(std::string_view emoji, uint8_t tone);  // 1 to 5; none: it has no tones

// A name, shortcode or use key, with or without a tone: "thumbsup_tone2".
std::optional<std::string_view> emoji_for_name(std::string_view name);

// The text that the service expects for an emoji, which is given by shortcode or as text. None: not a known emoji.
std::optional<std::string> unicode_emoji_text(std::string_view name);

// How well an emoji with that shortcode matches a search: 0 is best. None: it doesn't match.
std::optional<int> match_rank(std::string_view emoji, std::string_view shortcode, std::string_view query);

// The name of an emoji in the list of frequently used ones: the id of a custom emoji, or a shortcode with its tone.
std::optional<std::string> usage_key(std::string_view emoji);
std::vector<std::string> emoji_use_keys(std::string_view message);  // each once, in order

std::string strip_vs16(std::string_view);
std::string strip_skin_tones(std::string_view);

}
