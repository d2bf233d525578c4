/*
 * Compares whole previews, so text outside the spoilers must come through unchanged too.
 */
#include <utility>

#include <doctest/doctest.h>

#include "text/markdown/without_spoilers.h"

// A lone backtick, as in "it`s", hides no bars in later lines. In the last case the backslash ends
// the search, so the opening bars stay as text.
TEST_CASE("a preview covers what the chat covers") {
  const std::pair<std::string, std::string> cases[]{
      {"the ||butler|| and the ||cook||", "the [SPOILER] and the [SPOILER]"},
      {"`a || b || c` and ```\nd || e || f\n```", "`a || b || c` and ```\nd || e || f\n```"},
      {"it`s\n||the butler||\nisn`t it", "it`s\n[SPOILER]\nisn`t it"},
      {"\\` ||the butler|| \\`", "\\` [SPOILER] \\`"},
      {"||`a || b` is the answer|| then", "[SPOILER] then"},
      {"||the butler\ndid it|| then", "[SPOILER] then"},
      {"|| \\", "|| \\"},
  };
  for (const auto& [text, shown] : cases) CHECK(markdown::without_spoilers(text) == shown);
}
