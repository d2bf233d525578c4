#include "imaging/lottie/shapes.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace lottie {
namespace {

constexpr double ROUND = 0.5523;  // how long the tangents of a quarter of a circle are

Matrix rotation(double degrees) {
  const double angle = degrees * std::numbers::pi / 180;
  return {std::cos(angle), -std::sin(angle), std::sin(angle), std::cos(angle)};
}

BezierPath rectangle(Point centre, double half_width, double half_height, double roundness) {
  const double left = centre.x - half_width, right = centre.x + half_width;
  const double top = centre.y - half_height, bottom = centre.y + half_height;
  const double r = std::max(0., std::min({roundness, half_width, half_height})), k = ROUND * r;
  if (r == 0) return {true, {{{right, top}}, {{right, bottom}}, {{left, bottom}}, {{left, top}}}};
  return {true,
          {{{right - r, top}, {-k, 0}, {k, 0}},
           {{right, top + r}, {0, -k}, {0, k}},
           {{right, bottom - r}, {0, -k}, {0, k}},
           {{right - r, bottom}, {k, 0}, {-k, 0}},
           {{left + r, bottom}, {k, 0}, {-k, 0}},
           {{left, bottom - r}, {0, k}, {0, -k}},
           {{left, top + r}, {0, k}, {0, -k}},
           {{left + r, top}, {-k, 0}, {k, 0}}}};
}

BezierPath ellipse(Point centre, double width, double height) {
  const double kx = ROUND * width, ky = ROUND * height;
  return {true,
          {{{centre.x, centre.y - height}, {-kx, 0}, {kx, 0}},
           {{centre.x + width, centre.y}, {0, -ky}, {0, ky}},
           {{centre.x, centre.y + height}, {kx, 0}, {-kx, 0}},
           {{centre.x - width, centre.y}, {0, ky}, {0, -ky}}}};
}

Point on_cubic(const Vertex& from, const Vertex& to, double s) {
  const double rest = 1 - s;
  const auto at = [&](double Point::* axis) {
    const double a = from.position.*axis, d = to.position.*axis;
    const double b = a + from.out_tangent.*axis, c = d + to.in_tangent.*axis;
    return rest * rest * rest * a + 3 * rest * rest * s * b + 3 * rest * s * s * c + s * s * s * d;
  };
  return {at(&Point::x), at(&Point::y)};
}

Polyline flattened(const BezierPath& path) {
  constexpr int STEPS = 16;
  if (path.vertices.empty()) return {};
  Polyline line{path.vertices[0].position};
  const size_t count = path.vertices.size(), segments = path.closed ? count : count - 1;
  for (size_t i = 0; i < segments; ++i)
    for (int step = 1; step <= STEPS; ++step)
      line.push_back(on_cubic(path.vertices[i], path.vertices[(i + 1) % count], double(step) / STEPS));
  return line;
}

Polyline cut(const Polyline& line, double start, double end) {
  std::vector<double> lengths{0};
  for (size_t i = 1; i < line.size(); ++i)
    lengths.push_back(lengths.back() + std::hypot(line[i].x - line[i - 1].x, line[i].y - line[i - 1].y));
  const double from = start * lengths.back(), to = end * lengths.back();
  const auto point_at = [&](size_t i, double length) {
    const double whole = lengths[i + 1] - lengths[i], share = whole > 0 ? (length - lengths[i]) / whole : 0;
    return Point{std::lerp(line[i].x, line[i + 1].x, share), std::lerp(line[i].y, line[i + 1].y, share)};
  };
  Polyline part;
  for (size_t i = 0; i + 1 < line.size() && lengths.back() > 0; ++i) {
    if (lengths[i] > to || lengths[i + 1] < from) continue;
    if (part.empty()) part.push_back(from > lengths[i] ? point_at(i, from) : line[i]);
    part.push_back(to < lengths[i + 1] ? point_at(i, to) : line[i + 1]);
  }
  return part;
}

}

Point Matrix::map(Point point) const {
  return {sx * point.x + kx * point.y + tx, ky * point.x + sy * point.y + ty};
}

Matrix operator*(const Matrix& a, const Matrix& b) {
  return {a.sx * b.sx + a.kx * b.ky, a.sx * b.kx + a.kx * b.sy,        a.ky * b.sx + a.sy * b.ky,
          a.ky * b.kx + a.sy * b.sy, a.sx * b.tx + a.kx * b.ty + a.tx, a.ky * b.tx + a.sy * b.ty + a.ty};
}

Transform eval_transform(const json::Value& record, double time) {
  if (record.is_null()) return {};
  const Point anchor = eval_point(record["a"], time), position = eval_point(record["p"], time);
  std::vector<double> scale = eval_numbers(record["s"], time);
  if (scale.empty()) scale = {100};
  if (scale.size() == 1) scale.push_back(100);
  const double turn = eval_scalar(record[record["r"].is_null() ? "rz" : "r"], time);
  const double skew = eval_scalar(record["sk"], time), axis = eval_scalar(record["sa"], time);

  Matrix matrix = Matrix{.tx = position.x, .ty = position.y} * rotation(turn);
  if (skew != 0)
    matrix = matrix * rotation(-axis) * Matrix{.kx = std::tan(-skew * std::numbers::pi / 180)} * rotation(axis);
  matrix = matrix * Matrix{.sx = scale[0] / 100, .sy = scale[1] / 100} * Matrix{.tx = -anchor.x, .ty = -anchor.y};
  return {matrix, std::clamp(eval_scalar(record["o"], time, 100) / 100, 0., 1.)};
}

std::optional<Path> shape_path(const json::Value& item, double time) {
  const std::string_view type = item["ty"].text();
  if (type == "sh") {
    auto path = eval_shape(item["ks"], time);
    return path ? std::optional<Path>(std::move(*path)) : std::nullopt;
  }
  if (type != "rc" && type != "el") return {};
  const Point centre = eval_point(item["p"], time), size = eval_point(item["s"], time);
  if (type == "el") return ellipse(centre, size.x / 2, size.y / 2);
  return rectangle(centre, size.x / 2, size.y / 2, eval_scalar(item["r"], time));
}

std::vector<Path> trimmed(const Path& path, const Trim& trim) {
  constexpr double ALL = 0.999;
  if (!trim.enabled || trim.end - trim.start >= ALL) return {path};
  const auto* bezier = std::get_if<BezierPath>(&path);
  const Polyline line = bezier ? flattened(*bezier) : std::get<Polyline>(path);
  std::vector<Path> parts;
  const auto add = [&](double start, double end) {
    if (Polyline part = cut(line, start, end); part.size() > 1) parts.emplace_back(std::move(part));
  };
  add(trim.start, std::min(trim.end, 1.));
  if (trim.end > 1) add(0, trim.end - 1);
  return parts;
}

}
