/*
 * Runs the real checker with its thread and dictionary. The order matters: the first check waits
 * until "wrod" is known to be wrong, and the later ones rely on that verdict.
 */
#include <chrono>
#include <thread>

#include <doctest/doctest.h>

#include "local/prefs/applied.h"
#include "text/spelling/spellcheck.h"
#include "toolkit/context.h"

namespace {

using namespace std::chrono_literals;

// Waits, since the words are looked up on another thread, which must first read the dictionary.
std::vector<spellcheck::Range> wait_for_ranges(std::string_view text) {
  // Gives up after 500 waits of 10 ms, about five seconds, and the empty result then fails the
  // caller's check.
  for (int i = 0; i < 500; ++i) {
    if (auto ranges = spellcheck::misspelled_ranges(text); !ranges.empty()) return ranges;
    std::this_thread::sleep_for(10ms);
  }
  return {};
}

}

TEST_CASE("only misspelled words are marked, never links, names, code or what is being typed") {
  const toolkit::Context ctx;
  spellcheck::start(ctx);
  CHECK(wait_for_ranges("the wrod don't") == std::vector<spellcheck::Range>{{4, 8}});
  CHECK(spellcheck::misspelled_ranges("the wrod", spellcheck::Range{8, 8}).empty());
  CHECK(spellcheck::misspelled_ranges("wrod wrod wrod", spellcheck::Range{5, 14}) ==
        std::vector<spellcheck::Range>{{0, 4}});
  // Since "wrod" is already known as wrong, an empty result means that these forms were skipped,
  // not that an answer is pending.
  CHECK(spellcheck::misspelled_ranges("`wrod` @wrod #wrod :wrod: https://wrod wrod2 wrod_").empty());
  CHECK(spellcheck::misspelled_ranges("` wrod ` wrod") == std::vector<spellcheck::Range>{{9, 13}});

  // The range is in bytes: 12, 15 and 8 for the first three words and 3 for the spaces put "teh"
  // at 38.
  CHECK(wait_for_ranges("привет 안녕하세요 γειά teh") == std::vector<spellcheck::Range>{{38, 41}});

  spellcheck::request_suggestions("wrod");
  for (int i = 0; i < 500 && !spellcheck::suggestions("wrod"); ++i) std::this_thread::sleep_for(10ms);
  const auto suggestions = spellcheck::suggestions("wrod").value();
  CHECK(std::ranges::find(suggestions, "word") != suggestions.end());

  prefs::set_applied({.chat = {.spellcheck = false}});
  CHECK(spellcheck::misspelled_ranges("the wrod").empty());
  // Restores the defaults, as the settings outlast this test.
  prefs::set_applied({});
}
