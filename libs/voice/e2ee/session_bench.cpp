/*
 * Times the three steps of a membership change in a call of 50 users, which are making a commit,
 * taking it and joining by welcome, and prints the median of each over five rounds.
 */
#include <algorithm>
#include <chrono>

#include <doctest/doctest.h>
#include <fmt/core.h>

#include "voice/e2ee/circle_test.h"

namespace voice::e2ee {
namespace {

struct Timings {
  auto time(auto work) {
    const Time start = Time::clock::now();
    auto result = work();
    milliseconds.push_back(std::chrono::duration<double, std::milli>(Time::clock::now() - start).count());
    return result;
  }
  // Sorts in place; needs at least one entry, and takes index 2 of 5.
  double median() {
    std::ranges::sort(milliseconds);
    return milliseconds[milliseconds.size() / 2];
  }

  std::vector<double> milliseconds;
};

}

// The worst tree: only the founder has ever committed, so a commit is encrypted to nearly every member by itself.
TEST_CASE("bench: a rekey with 50 members") {
  constexpr UserId LAST = 50;
  Circle circle;
  std::string adds;
  for (UserId user = 2; user <= LAST; ++user) adds += circle.add(user).message;
  circle.change(adds);

  Timings making, taking, joining;
  for (int round = 0; round < 5; ++round, ++circle.epoch) {
    // Removes user 50 from leaf 49 and adds the same user again, so the tree keeps its size.
    const std::string proposals =
        append_proposals(mls::propose_remove(circle.server, circle.at(), LAST - 1).message + circle.add(LAST).message);
    Commit won;
    // Counts down so that user 1's commit is the one left in `won`, and the founder stays the only
    // one whose commits are taken.
    for (UserId user = LAST - 1; user >= 1; --user)
      won = *making.time([&] { return circle[user].take_proposals(proposals, circle.users); }).value();
    for (UserId user = 1; user < LAST; ++user)
      REQUIRE(taking.time([&] { return circle[user].take_commit(won.commit, circle.users); }));
    REQUIRE(joining.time([&] { return circle[LAST].take_welcome(won.welcome, circle.users); }));
  }
  fmt::print("50 members: {:.1f} ms to make a commit (10 allowed), {:.1f} to take one (3), {:.1f} for a welcome (8)\n",
             making.median(), taking.median(), joining.median());
}

}
