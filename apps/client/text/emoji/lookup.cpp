/*
 * Answers look-ups between emoji texts, names and shortcodes from the constant tables. Names and
 * texts go through hash maps built on first use, while shortcodes are found by binary search in
 * ALIASES. Maps keyed by text hold it without variation selectors, and find strips the query
 * likewise, so both spellings meet. The functions build on each other: emoji_for_name tries names,
 * then shortcodes, then a tone suffix, and usage_key writes that same suffix.
 */
#include <algorithm>
#include <string>
#include <unordered_map>

#include "base/text/characters.h"
#include "base/text/strings.h"
#include "base/text/utf8.h"
#include "text/emoji/emoji.h"
#include "text/emoji/tables.h"

namespace emoji {
namespace {

// Written by usage_key and read back by emoji_for_name, so both must keep to this form.
constexpr std::string_view TONE_SUFFIX = "_tone";

constexpr bool is_skin_tone(char32_t c) {
  return 0x1F3FB <= c && c <= 0x1F3FF;
}

using Index = std::unordered_map<std::string_view, std::string_view>;
template <class Row> using ByText = std::unordered_map<std::string, const Row*>;  // without variation selectors

// The key is stripped here as it was when the index was filled; leaving out either side would lose
// emoji written with U+FE0F.
template <class Row> const Row* find(const ByText<Row>& index, std::string_view emoji) {
  const auto found = index.find(strip_vs16(emoji));
  return found == index.end() ? nullptr : found->second;
}

// On the first pass try_emplace lets the earliest emoji in the picker's order keep a shared name.
// The second pass assigns and so overrides it. The keys are views into the tables, which must
// outlive the map.
const Index& names() {
  static const Index index = [] {
    Index names;
    for (const Category& category : CATEGORIES)
      for (const Entry& entry : category.entries)
        for (const std::string_view name : text::words(entry.names)) names.try_emplace(name, entry.text);
    // If two emoji share a name, the one with that shortcode at the service wins.
    for (const Category& category : CATEGORIES)
      for (const Entry& entry : category.entries) names[entry.shortcode] = entry.text;
    return names;
  }();
  return index;
}

const ByText<Entry>& entries() {
  static const ByText<Entry> index = [] {
    ByText<Entry> entries;
    for (const Category& category : CATEGORIES)
      for (const Entry& entry : category.entries) entries[strip_vs16(entry.text)] = &entry;
    return entries;
  }();
  return index;
}

// Several shortcodes may stand for one text. ALIASES is sorted, so the first one met, such as "+1"
// before "thumbsup", stays unless a preferred one follows.
const ByText<Alias>& aliases() {
  static const ByText<Alias> index = [] {
    ByText<Alias> aliases;
    for (const Alias& alias : ALIASES) {
      const bool preferred = alias.shortcode == "thumbsup" || alias.shortcode == "thumbsdown";  // to "+1" and "-1"
      auto [place, is_new] = aliases.try_emplace(strip_vs16(alias.text), &alias);
      if (!is_new && preferred) place->second = &alias;
    }
    return aliases;
  }();
  return index;
}

const ByText<SkinTones>& skin_tones() {
  static const ByText<SkinTones> index = [] {
    ByText<SkinTones> tones;
    for (const SkinTones& row : SKIN_TONES) tones[strip_vs16(row.text)] = &row;
    return tones;
  }();
  return index;
}

std::string_view without_colons(std::string_view text) {
  while (text.starts_with(':')) text.remove_prefix(1);
  while (text.ends_with(':')) text.remove_suffix(1);
  return text;
}

bool any_word(std::string_view words, auto matches) {
  return std::ranges::any_of(text::words(words), matches);
}

}

std::span<const Category> categories() {
  return CATEGORIES;
}

std::optional<std::string_view> find_by_name(std::string_view name) {
  const auto found = names().find(name);
  return found == names().end() ? std::nullopt : std::optional(found->second);
}

std::optional<std::string_view> emoji_for_shortcode(std::string_view shortcode) {
  shortcode = without_colons(shortcode);
  // The binary search holds only while ALIASES is sorted by shortcode. It gives the first row not
  // below the shortcode, which may be another one, hence the comparison afterwards.
  const auto found = std::ranges::lower_bound(ALIASES, shortcode, {}, &Alias::shortcode);
  return found == ALIASES.end() || found->shortcode != shortcode ? std::nullopt : std::optional(found->text);
}

std::optional<std::string_view> shortcode_for(std::string_view emoji) {
  const Alias* alias = find(aliases(), emoji);
  return alias ? std::optional(alias->shortcode) : std::nullopt;
}

std::optional<std::string_view> with_skin_tone(std::string_view emoji, uint8_t tone) {
  if (tone < 1 || tone > 5) return {};
  const SkinTones* tones = find(skin_tones(), emoji);
  // Tones count from 1 and the array from 0, so tone 3 is variants[2].
  return tones ? std::optional(tones->variants[tone - 1]) : std::nullopt;
}

std::optional<std::string_view> emoji_for_name(std::string_view name) {
  const auto plain = [](std::string_view name) {
    const auto found = find_by_name(name);
    return found ? found : emoji_for_shortcode(name);
  };
  // The whole name goes first, so a name that happens to contain "_tone" is still found as it
  // stands.
  if (const auto found = plain(name)) return found;

  const size_t suffix = name.rfind(TONE_SUFFIX);
  if (suffix == name.npos) return {};
  // For "thumbsup_tone2" the suffix starts at 8, the rest is "2" and the base is "thumbsup".
  // Exactly one digit from 1 to 5 is accepted.
  const std::string_view tone = name.substr(suffix + TONE_SUFFIX.size());
  if (tone.size() != 1 || tone[0] < '1' || tone[0] > '5') return {};
  const auto base = plain(name.substr(0, suffix));
  if (!base) return {};
  const auto toned = with_skin_tone(*base, uint8_t(tone[0] - '0'));
  return toned ? toned : base;
}

std::optional<std::string> unicode_emoji_text(std::string_view name) {
  if (const auto text = emoji_for_shortcode(name)) return std::string(*text);
  // Going from text to shortcode and back gives the table's own spelling, so a bare heart regains
  // its variation selector.
  if (const auto shortcode = shortcode_for(name)) return std::string(*emoji_for_shortcode(*shortcode));
  const std::string base = strip_skin_tones(name);
  // A toned emoji may have no alias of its own. If stripping removed something and the base is
  // known, the text is returned as it came.
  return base.size() < name.size() && shortcode_for(base) ? std::optional<std::string>(name) : std::nullopt;
}

std::optional<int> match_rank(std::string_view emoji, std::string_view shortcode, std::string_view query) {
  std::string typed(without_colons(text::trim(query)));
  if (typed.empty()) return 0;
  // Shortcodes join their words with underscores, so "thumbs up" has to be compared as
  // "thumbs_up".
  std::ranges::replace(typed, ' ', '_');
  if (shortcode == typed) return 0;
  if (shortcode.starts_with(typed)) return 1;
  if (shortcode.contains(typed)) return 2;

  const Entry* entry = find(entries(), emoji);
  if (!entry) return {};
  if (any_word(entry->names, [&](std::string_view name) { return name.contains(typed); })) return 3;
  // Keywords are compared with the separate words of the query as typed, without the underscores.
  // Each word must begin some keyword.
  const auto typed_words = text::words(query);
  const bool all_match = std::ranges::all_of(typed_words, [&](std::string_view start) {
    return any_word(entry->keywords, [&](std::string_view keyword) { return keyword.starts_with(start); });
  });
  // all_of also holds for an empty list, which must not count as a match.
  return all_match && !typed_words.empty() ? std::optional(4) : std::nullopt;
}

std::optional<std::string> usage_key(std::string_view emoji) {
  char32_t tone = 0;
  // Stops at the first tone, so an emoji with several tones is filed under that one.
  for (std::string_view rest = emoji; !rest.empty() && !tone;)
    if (const char32_t c = text::take_character(rest); is_skin_tone(c)) tone = c;

  const std::string base = strip_skin_tones(emoji);
  const Entry* entry = find(entries(), base);
  // The picker's shortcode comes first; the aliases serve emoji that have no entry there.
  const auto shortcode = entry ? std::optional(entry->shortcode) : shortcode_for(base);
  if (!shortcode) return {};
  std::string key(*shortcode);
  // The offset makes the lightest tone 1: 0x1F3FD - 0x1F3FA gives 3.
  if (tone) key.append(TONE_SUFFIX).append(std::to_string(tone - 0x1F3FA));
  return key;
}

std::string strip_vs16(std::string_view text) {
  return text::keep(text, [](char32_t c) { return c != 0xFE0F; });
}

std::string strip_skin_tones(std::string_view text) {
  return text::keep(text, [](char32_t c) { return !is_skin_tone(c); });
}

}
