/*
 * Measures how many code points form the emoji at a given place in a text, and holds the
 * program-wide source of emoji images. The two parts are independent. The measuring goes by the
 * first code point: keycaps and flags have fixed forms, while other emoji take in the modifiers
 * and joined characters behind them.
 */
#include "drawcore/text/emoji_cluster.h"

#include <algorithm>
#include <atomic>

#include "drawcore/text/font_catalog.h"

namespace drawcore {
namespace {

std::atomic<EmojiImageSource*> installed = nullptr;

}

void install_emoji_images(std::shared_ptr<EmojiImageSource> source) {
  // A static is set up once, so the first source stays for the rest of the program and later calls
  // change nothing. It also owns the object, which lets `emoji_images` hand out a plain pointer.
  static const std::shared_ptr<EmojiImageSource> first = std::move(source);
  installed = first.get();
}

EmojiImageSource* emoji_images() {
  // Null until a source is installed. Acquire makes sure that another thread sees the source as it
  // was when the pointer was stored.
  return installed.load(std::memory_order_acquire);
}

}

namespace drawcore::text {
namespace {

// Characters that are emoji without a selector. Like the table below, this one must stay sorted
// and without overlaps, because `is_in` uses a binary search.
constexpr CharRange EMOJI[] = {
    {0x231A, 0x231B},   {0x23E9, 0x23EC},   {0x23F0, 0x23F0},   {0x23F3, 0x23F3},   {0x25FD, 0x25FE},
    {0x2614, 0x2615},   {0x2648, 0x2653},   {0x267F, 0x267F},   {0x2693, 0x2693},   {0x26A1, 0x26A1},
    {0x26AA, 0x26AB},   {0x26BD, 0x26BE},   {0x26C4, 0x26C5},   {0x26CE, 0x26CE},   {0x26D4, 0x26D4},
    {0x26EA, 0x26EA},   {0x26F2, 0x26F3},   {0x26F5, 0x26F5},   {0x26FA, 0x26FA},   {0x26FD, 0x26FD},
    {0x2705, 0x2705},   {0x270A, 0x270B},   {0x2728, 0x2728},   {0x274C, 0x274C},   {0x274E, 0x274E},
    {0x2753, 0x2755},   {0x2757, 0x2757},   {0x2795, 0x2797},   {0x27B0, 0x27B0},   {0x27BF, 0x27BF},
    {0x2B1B, 0x2B1C},   {0x2B50, 0x2B50},   {0x2B55, 0x2B55},   {0x1F004, 0x1F004}, {0x1F0CF, 0x1F0CF},
    {0x1F18E, 0x1F18E}, {0x1F191, 0x1F19A}, {0x1F201, 0x1F201}, {0x1F21A, 0x1F21A}, {0x1F22F, 0x1F22F},
    {0x1F232, 0x1F23A}, {0x1F250, 0x1F251}, {0x1F300, 0x1F64F}, {0x1F680, 0x1F6FF}, {0x1F7E0, 0x1F7F0},
    {0x1F900, 0x1F9FF}, {0x1FA70, 0x1FAFF}};

// These are text, not emoji, unless a variation selector follows.
constexpr CharRange TEXT_BY_DEFAULT[] = {{0xA9, 0xA9},     {0xAE, 0xAE},     {0x203C, 0x203C},  {0x2049, 0x2049},
                                         {0x2122, 0x2122}, {0x2139, 0x2139}, {0x2194, 0x2199},  {0x21A9, 0x21AA},
                                         {0x231A, 0x23FF}, {0x24C2, 0x24C2}, {0x25AA, 0x25FE},  {0x2600, 0x27BF},
                                         {0x2934, 0x2935}, {0x2B05, 0x2B55}, {0x3030, 0x3030},  {0x303D, 0x303D},
                                         {0x3297, 0x3297}, {0x3299, 0x3299}, {0x1F170, 0x1F17F}};

constexpr char32_t JOINER = 0x200D, EMOJI_STYLE = 0xFE0F, KEYCAP = 0x20E3;

bool is_in(std::span<const CharRange> ranges, char32_t c) {
  // Finds the first range that doesn't end before c. For 0x231C that is 0x23E9 to 0x23EC, which
  // begins later, so the answer is no.
  const auto range = std::ranges::lower_bound(ranges, c, {}, &CharRange::last);
  return range != ranges.end() && range->first <= c;
}

// Two of these letters in a row make a flag.
bool is_regional_indicator(char32_t c) {
  return c >= 0x1F1E6 && c <= 0x1F1FF;
}

bool is_modifier(char32_t c) {
  // Besides the two named marks, these are the five skin tones and the tag characters that spell
  // out regional flags.
  return c == KEYCAP || c == EMOJI_STYLE || (c >= 0x1F3FB && c <= 0x1F3FF) || (c >= 0xE0020 && c <= 0xE007F);
}

}

std::optional<size_t> emoji_cluster_len(std::span<const char32_t> text, size_t index) {
  // Reading past the end gives zero, which matches no test below, so looking ahead needs no checks
  // of its own.
  const auto at = [text](size_t i) { return i < text.size() ? text[i] : U'\0'; };
  const char32_t first = at(index);
  if ((first >= U'0' && first <= U'9') || first == U'#' || first == U'*') {
    // The style selector before the keycap is optional: "1" with both is 3 long, with the keycap
    // alone 2. A digit without a keycap is plain text.
    const size_t cap = index + (at(index + 1) == EMOJI_STYLE ? 2 : 1);
    return at(cap) == KEYCAP ? std::optional(cap - index + 1) : std::nullopt;
  }
  // Both tables begin at 0xA9, so ordinary letters leave early, as does an index past the end.
  if (first < 0xA9) return {};
  if (is_regional_indicator(first))
    return is_regional_indicator(at(index + 1)) ? std::optional<size_t>(2) : std::nullopt;
  if (!is_in(EMOJI, first) && !(at(index + 1) == EMOJI_STYLE && is_in(TEXT_BY_DEFAULT, first))) return {};

  size_t end = index + 1;
  while (end < text.size()) {
    // A joiner takes the next character along, whatever it is. One at the very end of the text
    // stays outside the emoji.
    if (text[end] == JOINER && end + 1 < text.size())
      end += 2;
    else if (is_modifier(text[end]))
      ++end;
    else
      break;
  }
  return end - index;
}

}
