/*
 * Sends a table of texts through `emoji_cluster_len` from index 0, with a missing result counted
 * as 0.
 */
#include <doctest/doctest.h>

#include "drawcore/text/emoji_cluster.h"

using namespace drawcore::text;

TEST_CASE("an emoji is as long as its tones, joiners and flags") {
  const struct {
    std::u32string_view text;
    size_t length;  // 0: no emoji starts there
  } cases[] = {
      {U"1\uFE0F\u20E3", 3},
      {U"#\u20E3", 2},
      {U"1\uFE0F", 0},
      {U"🇩🇪🇫", 2},
      {U"🇩", 0},
      {U"👍🏽x", 2},
      {U"👨‍👩‍👧", 5},
      {U"👍\u200D", 1},
      {U"❤", 0},
      {U"❤\uFE0F\u200D🔥", 4},
      {U"©", 0},
      {U"©\uFE0F", 2},
      {U"☔", 1},
      {U"", 0},
      {U"🏴\U000E0067\U000E007F", 3},
      {U"a", 0},
  };
  for (const auto& [text, length] : cases) {
    // Names the failing row by its place in the table. This works because `text` refers to the
    // table's own entry and isn't a copy.
    CAPTURE(&text - &cases[0].text);
    CHECK(emoji_cluster_len(text, 0).value_or(0) == length);
  }
}
