/*
 * Turns quadratic and cubic Bézier curves into lists of points within a tolerance, and finds their
 * exact bounds. A cubic is cut into pieces by range_curve, each piece is replaced by a quadratic,
 * and flatten_piece places points on that, closer together where it bends more. The points reach
 * the caller through `emit` with their parameter t on the whole curve, which flatten_closed uses
 * to cut a closed curve where it crosses its base line.
 */
#include "drawcore/bezier.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace drawcore::bezier {
namespace {

using toolkit::Rect, toolkit::Vec2;

// A tolerance of 0 would need infinitely many points.
constexpr float LEAST_TOLERANCE = 1e-4f;
// Limits both the pieces of a cubic and the points of a piece, so an infinite estimate still gives
// a loop that ends and a number that fits an int.
constexpr float MOST_PIECES = 4096;

float dot(Vec2 a, Vec2 b) {
  return a.x * b.x + a.y * b.y;
}
float cross(Vec2 a, Vec2 b) {
  return a.x * b.y - a.y * b.x;
}
float length(Vec2 v) {
  return std::hypot(v.x, v.y);
}
// Without a tolerance it is a thousandth of the horizontal distance between the ends: 0.1 for ends
// 100 apart, but 0 for an upright curve, which then gets the least one. The comparison is written
// so that NaN gets it too.
float usable(std::optional<float> tolerance, float from_x, float to_x) {
  const float wanted = tolerance.value_or(std::abs(from_x - to_x) * 0.001f);
  return wanted >= LEAST_TOLERANCE ? wanted : LEAST_TOLERANCE;
}

Vec2 sample(const std::array<Vec2, 3>& p, float t) {
  const float u = 1 - t;
  return p[0] * (u * u) + p[1] * (2 * t * u) + p[2] * (t * t);
}
Vec2 sample(const std::array<Vec2, 4>& p, float t) {
  const float u = 1 - t;
  return p[0] * (u * u * u) + p[1] * (3 * t * u * u) + p[2] * (3 * t * t * u) + p[3] * (t * t * t);
}
// The factor 3 is left out because an inner control point lies a third of the derivative away from
// its end.
Vec2 third_of_derivative(const std::array<Vec2, 4>& p, float t) {
  const float u = 1 - t;
  return (p[1] - p[0]) * (u * u) + (p[2] - p[1]) * (2 * t * u) + (p[3] - p[2]) * (t * t);
}

// The approximate length of a parabola's arc, and its inverse: exact enough to space points by curvature.
float arc_integral(float x) {
  return x / (0.33f + std::sqrt(std::sqrt(0.20151123f + 0.25f * x * x)));
}
float inverse_arc_integral(float x) {
  return x * (0.61f + std::sqrt(0.1521f + 0.25f * x * x));
}

// Calls emit(point, t) for every point after the first.
template <class Emit> void flatten_piece(const std::array<Vec2, 3>& p, float tolerance, Emit emit) {
  // Treats the curve as the part of a basic parabola between x0 and x2, and divides the integral
  // between them into equal steps. Mapping the steps back to t gives the uneven spacing.
  const auto& [from, control, to] = p;
  const Vec2 bend = control * 2 - from - to;
  // This is 0 if the three points lie on a line. The divisions below then give infinity or NaN,
  // which the test of `count` catches.
  const float turn = cross(to - from, bend);
  const float x0 = dot(control - from, bend) / turn;
  const float x2 = dot(to - control, bend) / turn;
  const float scale = std::abs(turn) / (length(bend) * std::abs(x2 - x0));
  const float a0 = arc_integral(x0), a2 = arc_integral(x2);
  float count = std::ceil(0.5f * std::abs(a2 - a0) * std::sqrt(scale / tolerance));
  if (!std::isfinite(count)) {  // a straight piece, or a point
    if (length(to - from) < tolerance * tolerance) return;
    // Skips the loop, so `step` doesn't matter and only the end is emitted.
    count = 0;
  }
  count = std::min(count, MOST_PIECES);
  const float step = (a2 - a0) / count;
  const float start = inverse_arc_integral(a0);
  const float span = inverse_arc_integral(a2) - start;
  for (float k = 1; k < count; ++k) {
    const float t = (inverse_arc_integral(a0 + k * step) - start) / span;
    emit(sample(p, t), t);
  }
  // The end is passed on as given, not sampled, so neighbouring pieces meet without rounding
  // errors.
  emit(to, 1.f);
}

template <class Emit> void flatten_cubic(const CubicBezier& curve, float tolerance, Emit emit) {
  const auto& p = curve.points;
  // Shares out the permitted error: a fifth for replacing the cubic by quadratics, the rest for
  // replacing those by lines.
  const float quadratic_tolerance = 0.8f * tolerance, cubic_tolerance = 0.2f * tolerance;
  // Zero if the cubic is really a quadratic; one piece is then enough.
  const Vec2 v = p[0] - p[1] * 3 + p[2] * 3 - p[3];
  // The error falls with the cube of the number of pieces, hence the sixth root of a squared
  // length. For the points (0,0), (1,1), (2,-1), (3,0) and a tolerance of 0.01, v is (0,-6) and 36
  // / 0.001728 has the sixth root 5.2, so there are 6 pieces.
  const float wanted = std::ceil(std::pow(dot(v, v) / (432 * cubic_tolerance * cubic_tolerance), 1.f / 6));
  const int pieces = int(std::clamp(std::isnan(wanted) ? 1 : wanted, 1.f, MOST_PIECES));
  const float step = 1 / float(pieces);
  float t0 = 0;
  for (int i = 0; i < pieces; ++i) {
    // The last piece ends at exactly 1, whatever the rounding of the steps added up to.
    const float t1 = i + 1 == pieces ? 1 : t0 + step;
    const auto c = curve.range_curve(t0, t1).points;
    // The mean of the control points that either end suggests; for a true quadratic both are the
    // same.
    const Vec2 control = ((c[2] * 3 - c[3]) / 2 + (c[1] * 3 - c[0]) / 2) / 2;
    flatten_piece({c[0], control, c[3]}, quadratic_tolerance, [&](Vec2 point, float t) { emit(point, t0 + t * step); });
    t0 = t1;
  }
}

struct Range {
  float min, max;

  static Range of(float a, float b) { return {std::min(a, b), std::max(a, b)}; }
  void add(float value) { *this = {std::min(min, value), std::max(max, value)}; }
};

// The ends bound the curve unless it turns back in between, so the points where the derivative
// a·t² + b·t + c is 0 are added too.
Range cubic_range(const std::array<Vec2, 4>& points, float Vec2::* axis) {
  const float p0 = points[0].*axis, p1 = points[1].*axis, p2 = points[2].*axis, p3 = points[3].*axis;
  Range range = Range::of(p0, p3);
  const auto add = [&](float t) {
    if (t >= 0 && t <= 1) range.add(sample(points, t).*axis);
  };
  const float a = 3 * (3 * (p1 - p2) + p3 - p0), b = 6 * (p2 - 2 * p1 + p0), c = 3 * (p1 - p0);
  const float discriminant = b * b - 4 * a * c;
  // The derivative is linear here, and the formula for two roots would divide by 0. If b is 0 as
  // well, it never changes sign and the ends suffice.
  if (a == 0) {
    if (b != 0) add(-c / b);
  } else if (discriminant >= 0) {
    add((-b - std::sqrt(discriminant)) / (2 * a));
    add((-b + std::sqrt(discriminant)) / (2 * a));
  }
  return range;
}

Range quadratic_range(const std::array<Vec2, 3>& points, float Vec2::* axis) {
  const float p0 = points[0].*axis, p1 = points[1].*axis, p2 = points[2].*axis;
  Range range = Range::of(p0, p2);
  const float f = p2 - 2 * p1 + p0;
  const float t = (p0 - p1) / f;
  // With f at 0 the division above gave no usable t, so f is tested first. For 0, 100, 0: f is
  // -200, t is 0.5 and the curve reaches 50.
  if (f != 0 && t > 0 && t < 1) range.add(sample(points, t).*axis);
  return range;
}

Rect rect_of(Range x, Range y) {
  return {{x.min, y.min}, {x.max, y.max}};
}

}

Points QuadraticBezier::flatten(std::optional<float> tolerance) const {
  Points list{points[0]};
  flatten_piece(points, usable(tolerance, points[0].x, points[2].x), [&](Vec2 point, float) { list.push_back(point); });
  return list;
}

Rect QuadraticBezier::bounding_rect() const {
  return rect_of(quadratic_range(points, &Vec2::x), quadratic_range(points, &Vec2::y));
}

std::vector<Points> CubicBezier::flatten_closed(std::optional<float> tolerance, std::optional<float> epsilon) const {
  const auto crossing = closed ? base_line_crossing(epsilon.value_or(1e-5f)) : std::nullopt;
  Points before{points[0]}, after;
  // The first point past the crossing adds the crossing itself to both lists, so that the two
  // halves share it.
  flatten_cubic(*this, usable(tolerance, points[0].x, points[3].x), [&](Vec2 point, float t) {
    if (!crossing || t < *crossing) {
      before.push_back(point);
      return;
    }
    if (after.empty()) {
      before.push_back(sample(points, *crossing));
      after.push_back(before.back());
    }
    after.push_back(point);
  });
  std::vector<Points> lists{std::move(before)};
  if (!after.empty()) lists.push_back(std::move(after));
  return lists;
}

CubicBezier CubicBezier::range_curve(float t0, float t1) const {
  // The tangents at t0 and t1, shortened to the span, give the inner control points. The other
  // fields are copied from the whole curve.
  const float span = t1 - t0;
  const Vec2 from = sample(points, t0), to = sample(points, t1);
  CubicBezier part = *this;
  part.points = {from, from + third_of_derivative(points, t0) * span, to - third_of_derivative(points, t1) * span, to};
  return part;
}

// Roots of the distance to the line from the first to the last point, by Cardano's formula for three real roots.
std::optional<float> CubicBezier::base_line_crossing(float epsilon) const {
  const auto& p = points;
  const Vec2 base = p[3] - p[0];
  // With the first point on the line, the distance is a·t³ + b·t² + c·t without a constant. Both
  // ends are roots, so the search is for the third.
  const float a = cross(p[3] - p[2] * 3 + p[1] * 3 - p[0], base);
  const float b = cross(p[2] * 3 - p[1] * 6 + p[0] * 3, base);
  const float c = cross(p[1] * 3 - p[0] * 3, base);
  // Above 0 there is just one real root. If a is 0, the results below become NaN, every comparison
  // fails and no crossing is returned.
  const float lean = (3 * a * c - b * b) / (3 * a * a);
  if (lean > 0) return {};

  const float q = (2 * b * b * b - 9 * a * b * c) / (27 * a * a * a);
  const float m = std::sqrt(-(lean / 3) * (lean / 3) * (lean / 3));
  const float angle = std::acos(-q / (2 * m));
  const float radius = std::cbrt(m), offset = -b / (3 * a);
  constexpr float THIRD_TURN = 2 * std::numbers::pi_v<float> / 3;
  // For the S of (0,0), (1,1), (2,-1), (3,0) the three turns give 1, 0 and 0.5. The margin of
  // epsilon drops the ends, so 0.5 is the crossing.
  for (const float turn : {0.f, THIRD_TURN, 2 * THIRD_TURN})
    if (const float t = 2 * radius * std::cos(angle / 3 + turn) + offset; t > epsilon && t < 1 - epsilon) return t;
  return {};
}

Rect CubicBezier::bounding_rect() const {
  return rect_of(cubic_range(points, &Vec2::x), cubic_range(points, &Vec2::y));
}

}
