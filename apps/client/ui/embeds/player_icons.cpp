#include "ui/embeds/player_icons.h"

#include <cmath>
#include <numbers>
#include <utility>
#include <vector>

namespace ui::embeds {

using namespace toolkit;

namespace {

constexpr float GRID = 24;  // units along a side

Vec2 unit(Vec2 v) {
  const float length = std::hypot(v.x, v.y);
  return length > 0 ? v / length : v;
}

}

void paint_play_icon(Painter& painter, Vec2 center, float size, Colour colour) {
  constexpr Vec2 CORNERS[] = {{-6, -9}, {9, 0}, {-6, 9}};
  constexpr float ROUNDING = 1.75f;
  constexpr int STEPS = 4;
  std::vector<Vec2> outline;
  for (int i = 0; i < 3; ++i) {
    const Vec2 corner = CORNERS[i];
    const Vec2 from = corner + ROUNDING * unit(CORNERS[(i + 2) % 3] - corner);
    const Vec2 to = corner + ROUNDING * unit(CORNERS[(i + 1) % 3] - corner);
    for (int step = 0; step <= STEPS; ++step) {
      const float t = float(step) / STEPS, rest = 1 - t;
      const Vec2 point = from * (rest * rest) + corner * (2 * t * rest) + to * (t * t);
      outline.push_back(center + point * (size / GRID));
    }
  }
  painter.polygon(std::move(outline), colour);
}

void paint_pause_icon(Painter& painter, Vec2 center, float size, Colour colour) {
  const float unit = size / GRID;
  for (const float left : {-7.f, 2.f})
    painter.rect(Rect::from_size(center + Vec2{left, -8} * unit, Vec2{5, 16} * unit), CornerRadii::same(unit), colour);
}

void paint_full_screen_icon(Painter& painter, Vec2 center, float size, Colour colour) {
  constexpr Vec2 SIGNS[] = {{-1, -1}, {1, -1}, {1, 1}, {-1, 1}};
  constexpr int STEPS = 6;
  const float unit = size / GRID;
  for (const Vec2 sign : SIGNS) {
    const auto place = [&](float x, float y) { return center + Vec2{x, y} * sign * unit; };
    std::vector<Vec2> bracket{place(9, 3)};
    for (int step = 0; step <= STEPS; ++step) {
      const float angle = std::numbers::pi_v<float> / 2 * float(step) / STEPS;
      bracket.push_back(place(6 + 3 * std::cos(angle), 6 + 3 * std::sin(angle)));
    }
    bracket.push_back(place(3, 9));
    for (const Vec2 end : {bracket.front(), bracket.back()}) painter.circle(end, unit, colour);
    painter.polyline(std::move(bracket), {2 * unit, colour});
  }
}

}
