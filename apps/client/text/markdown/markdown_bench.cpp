/*
 * Builds messages of up to 4000 bytes from repeated scraps of markup, many of them openers whose
 * end never comes, and times the parser on each. The fastest of 50 runs counts, which keeps out
 * most of the noise from other work on the machine.
 */
#include <chrono>

#include <doctest/doctest.h>

#include "text/markdown/markdown.h"

namespace {

constexpr size_t LONGEST_MESSAGE = 4000;

// Adds whole pieces and keeps room for `end`, so "*a" gives 2000 copies and "<:a:1" gives 800. The
// piece mustn't be empty, or the loop wouldn't end.
std::string repeated(std::string_view piece, std::string_view end = "") {
  std::string text;
  while (text.size() + piece.size() + end.size() <= LONGEST_MESSAGE) text += piece;
  return text.append(end);
}

}

TEST_CASE("bench: markdown reads the worst messages within a millisecond") {
  const std::string messages[] = {
      repeated("*"),
      repeated("*a"),
      repeated("**a ", "*"),
      repeated("||a"),
      repeated("_*"),
      repeated("~~*__||a"),
      repeated("`"),
      repeated("`a"),
      repeated("``a`", "b"),
      repeated("["),
      repeated("[a](https://b"),
      repeated("[](http://", " "),
      repeated("<"),
      repeated("<:", ">"),
      repeated("<:a:1"),
      repeated("<t:1>"),
      repeated("https://a "),
      repeated("http://a)", "("),
      repeated("\\*"),
      repeated("- a\n"),
      repeated("😀"),
      repeated("👩\u200D"),
      repeated("||**__*~~a~~*__**||\n"),
      repeated("```\n"),
      repeated("@everyone"),
      repeated(")", "https://"),
      repeated("> ||a||\n"),
  };
  using Clock = std::chrono::steady_clock;
  Clock::duration slowest{};
  for (const std::string& message : messages) {
    auto best = Clock::duration::max();
    for (int run = 0; run < 50; ++run) {
      const auto begin = Clock::now();
      const auto blocks = markdown::parse(message);
      best = std::min(best, Clock::now() - begin);
      // Stands after the clock is read, so that the check doesn't count as parsing time.
      REQUIRE(!blocks.empty());
    }
    CHECK_MESSAGE(best < std::chrono::milliseconds(1), message.substr(0, 20));
    slowest = std::max(slowest, best);
  }
  MESSAGE("the slowest takes ", slowest.count() / 1000, " µs");
}
