#include "imaging/lottie/values.h"

#include <algorithm>
#include <cmath>
#include <variant>

namespace lottie {
namespace {

using json::Value;
using Numbers = std::vector<double>;

const Value NOTHING;

Numbers numbers_of(const Value& value) {
  if (const auto number = value.number()) return {*number};
  Numbers numbers;
  for (const Value& item : value.items()) numbers.push_back(item.number().value_or(0));
  return numbers;
}

double at(const Numbers& numbers, size_t i) {
  return i < numbers.size() ? numbers[i] : 0;
}

// A property at some time: the two keyframe values around it, and how far it is between them.
struct Between {
  const Value &start, &end, &keyframe;
  double progress;
};
using Moment = std::variant<std::monostate, const Value*, Between>;

bool is_one(const Value& value) {
  return value.integer() == 1u;
}

bool is_animated(const Value& property) {
  const auto items = property["k"].items();
  return is_one(property["a"]) || (!items.empty() && items[0].has("t"));
}

Moment find_keyframe(const Value& property, double time) {
  if (!is_animated(property)) return &property["k"];
  const auto frames = property["k"].items();
  const auto begin_of = [&](size_t i) { return frames[i]["t"].number().value_or(0); };
  if (frames.empty()) return {};
  if (frames.size() == 1 || time <= begin_of(0)) return &frames[0]["s"];
  for (size_t i = 1; i < frames.size(); ++i) {
    if (time >= begin_of(i)) continue;
    const Value& before = frames[i - 1];
    const double begin = begin_of(i - 1), end = begin_of(i);
    if (is_one(before["h"]) || end <= begin) return &before["s"];
    const Value& target = before["e"].is_null() ? frames[i]["s"] : before["e"];
    return Between{before["s"], target, before, (time - begin) / (end - begin)};
  }
  const Value &last = frames.back(), &before = frames[frames.size() - 2];
  if (last.has("s")) return &last["s"];
  return before.has("e") ? &before["e"] : &before["s"];
}

double cubic(double s, double first, double second) {
  const double rest = 1 - s;
  return 3 * rest * rest * s * first + 3 * rest * s * s * second + s * s * s;
}

// The file has one number for all components, or one for each.
double handle(const Value& side, const char* axis, size_t component) {
  const Numbers numbers = numbers_of(side[axis]);
  return at(numbers, component < numbers.size() ? component : 0);
}

double ease(const Value& keyframe, size_t component, double progress) {
  const Value &out = keyframe["o"], &in = keyframe["i"];
  if (out.is_null() || in.is_null()) return progress;
  if (progress <= 0) return 0;
  if (progress >= 1) return 1;
  const double out_x = handle(out, "x", component), in_x = handle(in, "x", component);
  double low = 0, high = 1, s = progress;
  for (int tries = 0; tries < 30; ++tries) {
    const double x = cubic(s, out_x, in_x);
    if (std::abs(x - progress) < 1e-5) break;
    (x < progress ? low : high) = s;
    s = (low + high) / 2;
  }
  return cubic(s, handle(out, "y", component), handle(in, "y", component));
}

// Positions may move along a curve.
std::optional<Numbers> along_curve(const Between& between, const Numbers& start, const Numbers& end) {
  const Numbers out = numbers_of(between.keyframe["to"]), in = numbers_of(between.keyframe["ti"]);
  if (std::min({start.size(), end.size(), out.size(), in.size()}) < 2) return {};
  if (out[0] == 0 && out[1] == 0 && in[0] == 0 && in[1] == 0) return {};
  const double s = ease(between.keyframe, 0, between.progress), rest = 1 - s;
  Numbers place(2);
  for (size_t i = 0; i < 2; ++i)
    place[i] = rest * rest * rest * start[i] + 3 * rest * rest * s * (start[i] + out[i]) +
               3 * rest * s * s * (end[i] + in[i]) + s * s * s * end[i];
  return place;
}

std::optional<BezierPath> parse_bezier(const Value& value) {
  const Value& path = value.kind() == json::Kind::List ? (value.items().empty() ? NOTHING : value.items()[0]) : value;
  for (const char* key : {"v", "i", "o"})
    if (path[key].kind() != json::Kind::List) return {};
  const auto positions = path["v"].items(), in = path["i"].items(), out = path["o"].items();
  const auto point = [](const Value& pair) {
    const Numbers numbers = numbers_of(pair);
    return Point{at(numbers, 0), at(numbers, 1)};
  };
  BezierPath bezier{.closed = path["c"].boolean()};
  for (size_t i = 0; i < std::min({positions.size(), in.size(), out.size()}); ++i)
    bezier.vertices.push_back({point(positions[i]), point(in[i]), point(out[i])});
  return bezier;
}

Point mix(Point from, Point to, double share) {
  return {std::lerp(from.x, to.x, share), std::lerp(from.y, to.y, share)};
}

}

Numbers eval_numbers(const Value& property, double time) {
  const Moment moment = find_keyframe(property, time);
  if (const auto* fixed = std::get_if<const Value*>(&moment)) return numbers_of(**fixed);
  const auto* between = std::get_if<Between>(&moment);
  if (!between) return {};
  Numbers start = numbers_of(between->start);
  const Numbers end = numbers_of(between->end);
  if (auto place = along_curve(*between, start, end)) return *place;
  for (size_t i = 0; i < std::min(start.size(), end.size()); ++i)
    start[i] += (end[i] - start[i]) * ease(between->keyframe, i, between->progress);
  return start;
}

double eval_scalar(const Value& property, double time, double if_missing) {
  const Numbers numbers = eval_numbers(property, time);
  return numbers.empty() ? if_missing : numbers[0];
}

Point eval_point(const Value& property, double time) {
  const bool apart = property["s"].boolean() || (!property.has("k") && property["x"].kind() == json::Kind::Object);
  if (apart) return {eval_scalar(property["x"], time), eval_scalar(property["y"], time)};
  const Numbers numbers = eval_numbers(property, time);
  return {at(numbers, 0), at(numbers, 1)};
}

std::optional<BezierPath> eval_shape(const Value& property, double time) {
  const Moment moment = find_keyframe(property, time);
  if (const auto* fixed = std::get_if<const Value*>(&moment)) return parse_bezier(**fixed);
  const auto* between = std::get_if<Between>(&moment);
  if (!between) return {};
  auto path = parse_bezier(between->start);
  const auto end = parse_bezier(between->end);
  if (!path || !end || path->vertices.empty()) return {};
  const double share = ease(between->keyframe, 0, between->progress);
  const Vertex last = path->vertices.back();
  for (size_t i = 0; i < path->vertices.size(); ++i) {
    Vertex& vertex = path->vertices[i];
    const Vertex& target = i < end->vertices.size() ? end->vertices[i] : last;
    vertex = {mix(vertex.position, target.position, share), mix(vertex.in_tangent, target.in_tangent, share),
              mix(vertex.out_tangent, target.out_tangent, share)};
  }
  return path;
}

}
