/*
 * Feeds the rules made-up samples and compares the times at which they trim. Nothing is really
 * trimmed, so memory in the samples stays as high as the test sets it, and a second trim shows
 * what the rule itself remembers. trims serves the slow rules with a look every ten seconds; the
 * two quick rules get one every second.
 */
#include <vector>

#include <doctest/doctest.h>

#include "main/diagnostics/trim_rules.h"

namespace {

using namespace diagnostics;
using Times = std::vector<int64_t>;

// Returns when the rule trims within ten minutes, with 100 MB unless `arrange` says otherwise.
template <class Rule> Times trims(auto arrange) {
  // A fresh rule for each series, so no trim carries over.
  Rule rule;
  Times times;
  for (int64_t now = 10; now <= 600; now += 10) {
    Sample sample{.now = now, .resident = 100};
    arrange(sample);
    if (rule.look(sample)) times.push_back(now);
  }
  return times;
}

}

TEST_CASE("trims: a rise that the heap doesn't explain is handed back when it ends") {
  const auto handed_back = [](std::vector<int64_t> residents, int64_t heap_growth) {
    OutsideReadRule rule;
    int64_t now = 0, sum = 0;
    for (const int64_t resident : residents)
      sum += rule.look({.now = ++now, .resident = resident, .without_files = resident > 500 ? 480 + heap_growth : 480})
                 .value_or(0);
    return sum;
  };
  // The first look counts as a rise from zero, but 500 - 480 leaves 20 MB, below the 40 needed.
  // The second rise ends at 561, 61 above its start.
  CHECK(handed_back({500, 500, 510, 530, 560, 561}, 0) == 61);
  // 61 - 25 = 36, again below 40.
  CHECK(handed_back({500, 500, 510, 530, 560, 561}, 25) == 0);
  CHECK(handed_back({500, 500, 550, 550, 600, 600}, 0) == 50);  // the second comes too soon
}

TEST_CASE("trims: the heap after a minute of rest, and every ten minutes from then on") {
  RestRule rule;
  Times times;
  for (int64_t now = 1; now <= 2000; ++now)
    if (rule.look({.now = now, .last_input = now < 900 ? 0 : 900, .plays_video = now < 70})) times.push_back(now);
  // Due at 60 but held back by the video until 70, then 600 s later. The input at 900 starts a new
  // minute.
  CHECK(times == Times{70, 670, 960, 1560});
}

TEST_CASE("trims: once when the user has been away, and again only after growth or a return") {
  CHECK(trims<IdleRule>([](Sample&) {}) == Times{60});
  CHECK(trims<IdleRule>([](Sample& s) { s.is_in_front = true; }) == Times{300});
  // The baseline of 100 is taken at 70, and 164 just reaches the growth of 64, but the pause lasts
  // until 60 + 300.
  CHECK(trims<IdleRule>([](Sample& s) { s.resident += s.now > 100 ? 64 : 0; }) == Times{60, 360});
  // The look at 210 sees input later than the trim at 60, so a minute after 200 is enough.
  CHECK(trims<IdleRule>([](Sample& s) { s.last_input = s.now > 200 ? 200 : 0; }) == Times{60, 260});
  CHECK(trims<IdleRule>([](Sample& s) { s.is_in_call = true; }).empty());
}

TEST_CASE("trims: a minute into each call, and after growth") {
  // The single look outside a call at 300 resets the rule; the next call is noticed at 310.
  CHECK(trims<CallRule>([](Sample& s) { s.is_in_call = s.now != 300; }) == Times{70, 370});
  // Memory has grown by 90, but the pause after 70 ends at 130.
  CHECK(trims<CallRule>([](Sample& s) { s = {s.now, 0, s.now < 90 ? 100 : 164, 0, false, true}; }) == Times{70, 130});
  CHECK(trims<CallRule>([](Sample& s) { s.is_in_call = s.plays_video = true; }).empty());
}

TEST_CASE("trims: after the start, and when memory rests far above what an idle client needs") {
  // The baseline is 60, so the limit is max(90, 140) = 140, and 120 stays below it.
  CHECK(trims<GrowthRule>([](Sample& s) { s.resident = s.now < 100 ? 60 : 120; }) == Times{20});
  // 150 is over the limit, but at 100 it is still growing; one look later it rests.
  CHECK(trims<GrowthRule>([](Sample& s) { s.resident = s.now < 100 ? 60 : 150; }) == Times{20, 110});
  CHECK(trims<GrowthRule>([](Sample& s) { s.is_in_call = true; }).empty());
}
