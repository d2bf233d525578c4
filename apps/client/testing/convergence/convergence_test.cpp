// Random rounds of two whole clients against the test server, on good and bad networks. If a round finds a fault, it is
// shortened until every remaining step matters, and these steps are printed. A long run, each round with a new seed:
//   TALVERNO_CONVERGE="FIRST_SEED ROUNDS [MOST_MINUTES]" build/tests/client_tests -tc='*converge*'
#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <map>
#include <span>

#include <doctest/doctest.h>
#include <fmt/format.h>

#include "testing/cage.h"
#include "testing/convergence/comparisons.h"
#include "testing/convergence/steps.h"

namespace testing::convergence {
namespace {

// Known faults, by their kind.
constexpr std::initializer_list<std::string_view> KNOWN = {};

constexpr size_t STEPS = 200, STEPS_BETWEEN_RESTS = 25;

using Seeds = std::vector<unsigned>;  // one for each step; 0: everything comes to rest

Seeds seeds_of_round(unsigned round) {
  std::mt19937 numbers(round);
  Seeds seeds(STEPS);
  for (size_t i = 0; i < STEPS; ++i) seeds[i] = (i + 1) % STEPS_BETWEEN_RESTS ? unsigned(numbers()) | 1 : 0;
  return seeds;
}

struct Outcome {
  std::vector<Finding> findings;
  size_t steps = 0;  // until the findings
};

Outcome play(std::span<const unsigned> seeds, bool tells) {
  Stage stage(tells);
  for (size_t i = 0; i < seeds.size(); ++i) {
    if (seeds[i]) {
      const std::string told = take_step(stage, seeds[i]);
      if (!told.empty()) stage.after_step(told, seeds[i] % 8 != 1);
    }
    if (seeds[i] && i + 1 != seeds.size()) continue;
    stage.tell("-- everything comes to rest");
    stage.come_to_rest();
    compare(stage);
    std::erase_if(stage.findings, [](const Finding& one) { return std::ranges::count(KNOWN, one.kind); });
    if (!stage.findings.empty()) return {std::move(stage.findings), i + 1};
  }
  return {{}, seeds.size()};
}

bool finds(std::span<const unsigned> seeds, const std::string& kind) {
  return std::ranges::count(play(seeds, false).findings, kind, &Finding::kind);
}

// The same round without the steps that aren't needed for the finding.
Seeds shortened(Seeds seeds, const std::string& kind) {
  int tries = 300;
  for (size_t size = std::max<size_t>(1, seeds.size() / 2); size > 0; size /= 2)
    for (size_t at = 0; at < seeds.size() && seeds.size() > 1 && tries > 0; --tries) {
      Seeds fewer = seeds;
      fewer.erase(fewer.begin() + long(at), fewer.begin() + long(std::min(at + size, fewer.size())));
      if (!fewer.empty() && finds(fewer, kind))
        seeds = fewer;
      else
        at += size;
    }
  return seeds;
}

}

TEST_CASE("whatever the network does, two clients converge with the server") {
  unsigned first = 1, rounds = 4, most_minutes = 600;
  const char* wanted = std::getenv("TALVERNO_CONVERGE");
  if (wanted) std::sscanf(wanted, "%u %u %u", &first, &rounds, &most_minutes);
  const auto minutes = [] {
    return double(std::clock()) / CLOCKS_PER_SEC / 60;
  };  // of processor time, since the test's clocks are made up
  const double start = minutes(), end = start + most_minutes;
  const Cage cage;
  std::map<std::string, int> kinds;
  unsigned round = first;
  for (; round < first + rounds && minutes() < end; ++round) {
    const Seeds seeds = seeds_of_round(round);
    const Outcome outcome = play(seeds, false);
    if (outcome.findings.empty()) continue;
    const Finding& finding = outcome.findings.front();
    std::fprintf(stderr, "round %u: %s: %s\n", round, finding.kind.c_str(), finding.detail.c_str());
    for (const Finding& other : outcome.findings)
      if (other.kind != finding.kind) std::fprintf(stderr, "  also %s\n", other.kind.c_str());
    if (++kinds[finding.kind] > 1) continue;
    const Seeds fewer = shortened({seeds.begin(), seeds.begin() + long(outcome.steps)}, finding.kind);
    std::fprintf(stderr, "  in %zu steps:\n", fewer.size());
    for (const Finding& again : play(fewer, true).findings)
      std::fprintf(stderr, "    => %s: %s\n", again.kind.c_str(), again.detail.c_str());
  }
  if (wanted) std::fprintf(stderr, "%u rounds in %.1f minutes\n", round - first, minutes() - start);
  for (const auto& [kind, times] : kinds) std::fprintf(stderr, "%4d rounds: %s\n", times, kind.c_str());
  CHECK(kinds.empty());
}

}
