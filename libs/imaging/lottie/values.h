#pragma once

#include <optional>
#include <vector>

#include "base/json/value.h"

// Reads properties that may change over time. A missing property, or one of another kind, is 0.
namespace lottie {

struct Point {
  double x = 0, y = 0;
  bool operator==(const Point&) const = default;
};

struct Vertex {
  Point position;
  Point in_tangent{}, out_tangent{};  // from the position
};
struct BezierPath {
  bool closed = false;
  std::vector<Vertex> vertices;
};

std::vector<double> eval_numbers(const json::Value& property, double time);
double eval_scalar(const json::Value& property, double time, double if_missing = 0);
Point eval_point(const json::Value& property, double time);
std::optional<BezierPath> eval_shape(const json::Value& property, double time);

}
