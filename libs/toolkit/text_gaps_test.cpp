#include <random>

#include <doctest/doctest.h>

#include "toolkit/text_editor.h"
#include "toolkit/text_gaps.h"

namespace toolkit {

// Makes the same edits to a text with a letter at the gap's place, which shows where the gap must be.
TEST_CASE("a gap stays between the letters where it was made, also among equal ones") {
  std::mt19937 numbers(1);
  const auto below = [&](size_t end) { return numbers() % end; };
  for (int round = 0; round < 500; ++round) {
    std::string text = "aäaä", marked = "aä|aä";
    TextGaps gaps{text, {{.number = 1, .from = 3, .to = 3}}};
    for (int step = 0; step < 6; ++step) {
      const size_t at = byte_of(text, below(character_of(text, text.size()) + 1)), gap = marked.find('|');
      const auto in_marked = [=](size_t place) { return place < gap ? place : place + 1; };
      size_t caret = at;
      if (below(2)) {
        const std::string typed = below(2) ? "ä" : "aä";
        text.insert(at, typed);
        marked.insert(in_marked(at), typed);
        caret += typed.size();
      } else {
        const size_t end = byte_of(text, character_of(text, at) + below(3));
        marked = marked.substr(0, std::min(at, gap) + (at > gap ? at - gap + 1 : 0)) +
                 (gap >= at && gap <= end ? "|" : "") + marked.substr(in_marked(end));
        text.erase(at, end - at);
      }
      gaps.follow(text, caret);
    }
    REQUIRE(gaps.fill(1, "|", text));
    CHECK(text == marked);
  }
}

TEST_CASE("what is pasted late into a text that was deleted since stays away") {
  struct Case {
    size_t from, to;  // deleted
    const char* left;
  };
  // The gap is after the first two letters.
  for (const auto& [from, to, left] : {Case{0, 4, ""}, Case{1, 3, "ad"}, Case{0, 2, "|cd"}, Case{2, 4, "ab|"}}) {
    std::string text = "abcd";
    TextGaps gaps{text, {{.number = 1, .from = 2, .to = 2}}};
    gaps.selection_replaced(from, to);
    text.erase(from, to - from);
    gaps.follow(text, from);
    REQUIRE(gaps.fill(1, "|", text));
    CHECK(text == left);
  }
}

}
