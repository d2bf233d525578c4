#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

// The standard emoji, their names and their skin tones. Every look-up ignores variation selectors; texts answered as
// string_view live as long as the program.
namespace emoji {

struct Entry {
  std::string_view text;
  std::string_view shortcode;  // as the service says it, without colons
  std::string_view names;      // separated by spaces
  std::string_view keywords;
};

struct Category {
  const char* name;  // a key of i18n
  std::span<const Entry> entries;
};

std::span<const Category> categories();  // as the picker shows them

std::optional<std::string_view> find_by_name(std::string_view name);              // "smile"
std::optional<std::string_view> emoji_for_shortcode(std::string_view shortcode);  // ":thumbsup:", "+1"
std::optional<std::string_view> shortcode_for(std::string_view emoji);
std::optional<std::string_view> with_skin_tone(std::string_view emoji, uint8_t tone);  // 1 to 5; none: it has no tones

// A name, shortcode or use key, with or without a tone: "thumbsup_tone2".
std::optional<std::string_view> emoji_for_name(std::string_view name);

// The text that the service takes for an emoji given by shortcode or text. None: no emoji that we know.
std::optional<std::string> unicode_emoji_text(std::string_view name);

// How well an emoji with that shortcode answers a search: 0 is best, none doesn't match.
std::optional<int> match_rank(std::string_view emoji, std::string_view shortcode, std::string_view query);

// What names an emoji in the record of often used ones: the id of a custom emoji, a shortcode with its tone.
std::optional<std::string> usage_key(std::string_view emoji);
std::vector<std::string> emoji_use_keys(std::string_view message);  // each once, in order

std::string strip_vs16(std::string_view);
std::string strip_skin_tones(std::string_view);

}
