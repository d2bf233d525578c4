/*
 * Checks that flattened curves stay close to their shape, keep their exact ends and end even for
 * degenerate input, and that closed curves are cut at their base line.
 */
#include <cmath>

#include <doctest/doctest.h>

#include "drawcore/bezier.h"

using namespace drawcore::bezier;

TEST_CASE("curves: flattened within the tolerance, ends exact") {
  // Nearly a quarter of a circle with radius 100 around (100, 100), so the distance to that centre
  // measures the error.
  const CubicBezier arc{.points = {{{0, 100}, {0, 44.77f}, {44.77f, 0}, {100, 0}}}};
  const auto lists = arc.flatten_closed(0.1f);
  REQUIRE(lists.size() == 1);
  CHECK(lists[0].front() == arc.points[0]);
  CHECK(lists[0].back() == arc.points[3]);
  CHECK(lists[0].size() > 5);
  CHECK(lists[0].size() < 40);
  for (const auto point : lists[0])
    CHECK(std::hypot(point.x - 100, point.y - 100) == doctest::Approx(100).epsilon(0.002));
}

TEST_CASE("curves: a closed S is cut where it crosses its base line") {
  // Symmetrical about its middle, so it crosses the x axis at t = 0.5, where x is 1.5.
  CubicBezier s{.points = {{{0, 0}, {1, 1}, {2, -1}, {3, 0}}}, .closed = true};
  const auto halves = s.flatten_closed(0.01f);
  REQUIRE(halves.size() == 2);
  CHECK(halves[0].back() == halves[1].front());
  CHECK(halves[1].front().x == doctest::Approx(1.5));
  s.closed = false;
  CHECK(s.flatten_closed(0.01f).size() == 1);
}

TEST_CASE("curves: points, lines and no tolerance at all come to an end") {
  const CubicBezier point{.points = {{{5, 5}, {5, 5}, {5, 5}, {5, 5}}}};
  CHECK(point.flatten_closed(0.1f)[0].size() == 1);
  // Both ends have the same x, so the default tolerance comes out as 0 and the least one must step
  // in.
  const CubicBezier upright{.points = {{{5, 0}, {5, 10}, {5, 20}, {5, 30}}}};
  CHECK(upright.flatten_closed().back().back() == upright.points[3]);
  const QuadraticBezier bow{.points = {{{0, 0}, {50, 100}, {0, 0}}}};
  CHECK(bow.flatten(0).size() < 10'000);
  CHECK(bow.bounding_rect().max == toolkit::Vec2{25, 50});
}
