/*
 * Checks order, repeats and malformed tokens. In the last message only the thumb inside a refused
 * token counts.
 */
#include <doctest/doctest.h>

#include "text/emoji/emoji.h"

using namespace emoji;

TEST_CASE("emoji: what a message used") {
  using Keys = std::vector<std::string>;
  CHECK(emoji_use_keys("").empty());
  CHECK(emoji_use_keys("👍 <a:dance:43> 👍🏽 👍 <:x:+7>") == Keys{"thumbsup", "43", "thumbsup_tone3", "+7"});
  CHECK(emoji_use_keys("<b:x:1> <:x:y> <:👍:1:2> <").size() == 1);
}
