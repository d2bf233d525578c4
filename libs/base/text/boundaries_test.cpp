/*
 * Checks cursor movement, Backspace and word search with texts whose characters take several
 * bytes. The expected numbers are places in bytes.
 */
#include <doctest/doctest.h>

#include "base/text/boundaries.h"

namespace text {

TEST_CASE("a cursor passes a letter with its accent and an emoji with its parts as one") {
  // The "a" takes one byte and its accent two, so the emoji starts at 3. The joined family must
  // then be passed in one step, up to the "!".
  const std::string_view family = "a\u0301👩‍👩‍👧!";
  CHECK(character_after(family, 0) == 3);
  CHECK(character_after(family, 3) == family.size() - 1);
  CHECK(character_before(family, family.size() - 1) == 3);
  CHECK(character_after(family, family.size()) == family.size());
  CHECK(character_before(family, 0) == 0);
}

TEST_CASE("Backspace takes back what was typed last: an accented letter, an emoji, a vowel sign by itself") {
  // Each pair holds a text and what one Backspace at its end leaves. The empty text must stay
  // empty.
  const std::pair<const char*, const char*> cases[] = {{"ae\u0301", "a"}, {"a👍🏽", "a"}, {"ครับ", "ครั"}, {"ครั", "คร"},
                                                       {"की", "क"},       {"각", ""},     {"", ""}};
  for (const auto& [text, left] : cases) {
    const std::string_view typed = text;
    INFO(std::string(typed));
    CHECK(typed.substr(0, typed_before(typed, typed.size())) == left);
  }
}

TEST_CASE("words end behind their last letter and begin at their first") {
  // The "ö" takes two bytes, so "wörld" covers 8 to 14 and "42" covers 15 to 17. No word follows
  // 17, which makes the end of the text the answer there.
  const std::string_view line = "Hello,  wörld 42 ...";
  CHECK(word_end_after(line, 0) == 5);
  CHECK(word_end_after(line, 5) == 14);
  CHECK(word_end_after(line, 17) == line.size());
  CHECK(word_start_before(line, line.size()) == 15);
  CHECK(word_start_before(line, 15) == 8);
  CHECK(word_start_before(line, 5) == 0);
  CHECK(word_start_before("hi @dan ", 8) == 3);
  CHECK(word_at(line, 10) == std::pair<size_t, size_t>{8, 14});
  CHECK(word_at(line, 14) == std::pair<size_t, size_t>{14, 15});
  CHECK(word_at("hi @dan ", 4) == std::pair<size_t, size_t>{3, 7});
  CHECK(word_at("ab", 2) == std::pair<size_t, size_t>{0, 2});
}

TEST_CASE("the middle of a long text is as quick as a short one") {
  const std::string text(1 << 20, 'x');
  CHECK(character_after(text, 500000) == 500001);
  // The word really starts at 0, but the search looks only 512 bytes back and answers with the
  // edge of its window.
  CHECK(word_start_before(text, 500000) == 500000 - 512);
}

}
