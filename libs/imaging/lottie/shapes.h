#pragma once

#include <optional>
#include <variant>
#include <vector>

#include "imaging/lottie/values.h"

namespace lottie {

// A point (x, y) goes to (sx · x + kx · y + tx, ky · x + sy · y + ty).
struct Matrix {
  double sx = 1, kx = 0, ky = 0, sy = 1, tx = 0, ty = 0;

  Point map(Point) const;
  double area_scale() const { return sx * sy - kx * ky; }
};
Matrix operator*(const Matrix&, const Matrix& first);

struct Transform {
  Matrix matrix;
  double opacity = 1;
};
Transform eval_transform(const json::Value& record, double time);

using Polyline = std::vector<Point>;
using Path = std::variant<BezierPath, Polyline>;

// Rectangles, ellipses and free shapes; none: the item is something else.
std::optional<Path> shape_path(const json::Value& item, double time);

// The part of a path that is drawn. 0 to 1 is its whole length; the end may be up to one round further.
struct Trim {
  bool enabled = false;
  double start = 0, end = 1;
};
std::vector<Path> trimmed(const Path&, const Trim&);

}
