/*
 * Checks the look-ups and the search ranks against rows of the tables themselves, so newly written
 * tables may call for new numbers here.
 */
#include <doctest/doctest.h>

#include "text/emoji/emoji.h"

using namespace emoji;

TEST_CASE("emoji: the picker's categories") {
  const std::pair<std::string_view, size_t> sizes[] = {{"People", 559},    {"Nature", 160}, {"Food", 131},
                                                       {"Activities", 85}, {"Travel", 219}, {"Objects", 266},
                                                       {"Symbols", 224},   {"Flags", 270}};
  REQUIRE(categories().size() == std::size(sizes));
  for (size_t i = 0; i < std::size(sizes); ++i) {
    CHECK(categories()[i].name == sizes[i].first);
    CHECK(categories()[i].entries.size() == sizes[i].second);
  }
  CHECK(categories()[0].entries[0].text == "😀");
  CHECK(categories()[0].entries[0].shortcode == "grinning");
}

TEST_CASE("emoji: names and texts find each other") {
  CHECK(shortcode_for("👍") == "thumbsup");
  // One hand carries U+FE0F and the other doesn't; both must reach the same row.
  CHECK(shortcode_for("✋") == shortcode_for("✋\uFE0F"));
  CHECK(emoji_for_shortcode(":thumbsup:") == "👍");
  CHECK(emoji_for_shortcode("+1") == "👍");
  CHECK_FALSE(emoji_for_shortcode("nothing_of_the_kind"));
  CHECK(find_by_name("dog") == "🐶");
  CHECK(find_by_name("flag_gbwls") == find_by_name("wales"));
  // Only the shortcode look-up takes colons off; names are matched exactly.
  CHECK_FALSE(find_by_name(":dog:"));
  // The answer carries the selector even though the caller gave only a name.
  CHECK(unicode_emoji_text("heart") == "❤\uFE0F");
  CHECK(unicode_emoji_text("👍🏽") == "👍🏽");
  CHECK_FALSE(unicode_emoji_text("nothing"));
}

TEST_CASE("emoji: skin tones") {
  CHECK(with_skin_tone("👋", 3) == "👋🏽");
  CHECK_FALSE(with_skin_tone("👋", 0));
  CHECK_FALSE(with_skin_tone("👋", 6));
  CHECK_FALSE(with_skin_tone("🐶", 1));
  CHECK(emoji_for_name("thumbsup_tone2") == "👍🏼");
  // A tone on an emoji that has none is dropped and the plain emoji returned.
  CHECK(emoji_for_name("dog_tone2") == "🐶");
  CHECK_FALSE(emoji_for_name("thumbsup_tone9"));
  CHECK_FALSE(emoji_for_name("thumbsup_tone"));
  CHECK(usage_key("👍🏽") == "thumbsup_tone3");
  CHECK_FALSE(usage_key("x"));
}

TEST_CASE("emoji: how well a search matches") {
  // Nothing is left once blanks and colons are gone, and an empty search matches everything.
  CHECK(match_rank("😄", "smile", " :: ") == 0);
  CHECK(match_rank("😄", "smile", "smile") == 0);
  CHECK(match_rank("😄", "smile", "  :smi") == 1);
  CHECK(match_rank("😄", "smile", "mil") == 2);
  // The shortcode doesn't contain "waving", but one of the emoji's names does.
  CHECK(match_rank("👋", "wave", "waving") == 3);
  // Both words must begin a keyword, though not the same one; "dog" below begins none.
  CHECK(match_rank("👋", "wave", "hel greet") == 4);
  CHECK_FALSE(match_rank("👋", "wave", "hel dog"));
}
