#include "ui/chat/list/history_placeholder.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <numeric>

#include "local/prefs/applied.h"
#include "style/palette.h"
#include "toolkit/movement.h"

namespace ui::chat {
namespace {

// Random numbers by SplitMix64.
struct Dice {
  uint64_t state;

  uint64_t roll() {
    uint64_t z = state += 0x9E3779B97F4A7C15;
    z = (z ^ (z >> 30)) * 0xBF58476D1CE4E5B9;
    z = (z ^ (z >> 27)) * 0x94D049BB133111EB;
    return z ^ (z >> 31);
  }
  uint64_t roll(uint64_t sides) { return roll() % sides; }
};

float lines_height(const PlaceholderRow& row, float unit) {
  return float(row.lines.size() - 1) * 22 * unit + 44 * unit;
}

size_t row_count(float width, float unit) {
  const float a = std::ceil(std::max(width - 145, 400.f) / (91 * unit));
  const float b = std::clamp(std::ceil(a * 1.05f), 10.f, 30.f);
  return size_t(std::max(std::round(b * 0.87f), 1.f));
}

void add_media(std::vector<PlaceholderRow>& rows, Dice& dice) {
  const auto wanted = size_t(std::round(float(rows.size()) / 30 * 8));
  const size_t count = wanted == 0 ? 1 : std::min(wanted, rows.size());
  std::vector<size_t> left(rows.size());
  std::iota(left.begin(), left.end(), 0);
  for (size_t i = 0; i < count; ++i) {
    const float width = 140 + float(dice.roll(261));
    const float height = 100 + float(dice.roll(221));
    const auto picked = left.begin() + ptrdiff_t(dice.roll(left.size()));
    PlaceholderRow& row = rows[*picked];
    left.erase(picked);
    row.media_width = width;
    row.media_height = height;
    row.media_line = dice.roll(row.lines.size());
  }
}

struct Bar {
  Rect rect;
  float radius, shade;
};

void add_row(std::vector<Bar>& bars, const PlaceholderRow& row, Vec2 at, float unit, float widest) {
  const float avatar = std::min(40 * unit, 40.f);
  bars.push_back({Rect::from_size(at + Vec2{16 * unit, 4 * unit}, {avatar, avatar}), avatar / 2, 0.08f});
  const float left = at.x + 72 * unit;
  bars.push_back({Rect::from_size({left, at.y + 3 * unit}, {row.name_width * unit, 16 * unit}), 8 * unit, row.shade});
  float y = at.y + 22 * unit;
  for (size_t line = 0; line < row.lines.size(); ++line, y += 22 * unit) {
    const float width = std::min(row.lines[line] * unit, widest);
    bars.push_back({Rect::from_size({left, y + 3 * unit}, {width, 16 * unit}), 8 * unit, 0.06f});
    if (row.media_height == 0 || line != row.media_line) continue;
    const float top = y + 26 * unit;
    bars.push_back({Rect::from_size({left, top}, {std::min(row.media_width, widest), row.media_height}), 6, 0.03f});
    y += row.media_height + 6 * unit;
  }
}

std::vector<Bar> bars_in_sight(const Placeholder& placeholder, const Rect& area, const Rect& clip) {
  const float unit = placeholder.font_size / 16;
  const float widest = std::max(area.width() - 88 * unit, 40.f);
  std::vector<Bar> bars;
  float y = area.min.y;
  for (const PlaceholderRow& row : placeholder.rows) {
    const float top = y + placeholder.gap * unit;
    if (top > clip.max.y) break;
    y = top + lines_height(row, unit) + (row.media_height > 0 ? row.media_height + 6 * unit : 0);
    if (y >= clip.min.y) add_row(bars, row, {area.min.x, top}, unit, widest);
  }
  return bars;
}

constexpr double SWEEP = 1.8;  // seconds

// How much brighter the moving band makes the shapes at `x`.
float brightness(float x, const Rect& area, double time) {
  constexpr float REACH = 220, WIDTH = 110;
  const auto phase = float(std::fmod(time, SWEEP) / SWEEP);
  const float middle = phase * (area.width() + 2 * REACH) + area.min.x - REACH;
  const float away = (x - middle) / WIDTH;
  return 1 + 1.6f * std::exp(-away * away);
}

// Drawn as columns from left to right, so that every place has its own brightness. The outer rows smooth the edge.
void add_lit(drawcore::Mesh& mesh, const Bar& bar, Colour base, FunctionRef<float(float x)> brightness_at) {
  constexpr float COLUMN = 16, SMOOTH = 0.5f;
  constexpr int ROUND_COLUMNS = 5;
  std::vector<float> columns;
  const Rect& rect = bar.rect;
  for (int i = 0; i <= ROUND_COLUMNS; ++i)
    columns.push_back(bar.radius * (1 - std::cos(float(i) / ROUND_COLUMNS * std::numbers::pi_v<float> / 2)));
  const float straight = rect.width() - 2 * bar.radius;
  const int steps = std::max(1, int(straight / COLUMN));
  for (int i = 1; i < steps; ++i) columns.push_back(bar.radius + straight * float(i) / float(steps));
  for (int i = ROUND_COLUMNS; i >= 0; --i) columns.push_back(rect.width() - columns[size_t(i)]);

  const auto first = uint32_t(mesh.vertices.size());
  for (const float x : columns) {
    const float into_corner = std::max({0.f, bar.radius - x, bar.radius - (rect.width() - x)});
    const float cut = bar.radius - std::sqrt(std::max(0.f, bar.radius * bar.radius - into_corner * into_corner));
    const Colour colour = base.scaled(std::min(1.f, bar.shade * brightness_at(rect.min.x + x)));
    const float left = rect.min.x + x, top = rect.min.y + cut, bottom = rect.max.y - cut;
    mesh.vertices.push_back({.pos = {left, top - SMOOTH}});
    mesh.vertices.push_back({.pos = {left, std::min(top + SMOOTH, rect.center().y)}, .colour = colour});
    mesh.vertices.push_back({.pos = {left, std::max(bottom - SMOOTH, rect.center().y)}, .colour = colour});
    mesh.vertices.push_back({.pos = {left, bottom + SMOOTH}});
  }
  for (uint32_t column = 0; column + 1 < columns.size(); ++column)
    for (uint32_t row = 0; row < 3; ++row) {
      const uint32_t at = first + column * 4 + row;
      for (const uint32_t corner : {at, at + 1, at + 4, at + 4, at + 1, at + 5}) mesh.indices.push_back(corner);
    }
}

}

Placeholder make_placeholder(uint64_t seed, float width, float font_size, float gap) {
  const float unit = font_size / 16;
  Dice dice{seed};
  Placeholder made{.font_size = font_size, .gap = gap};
  made.rows.resize(row_count(width, unit));
  for (PlaceholderRow& row : made.rows) row.lines.resize(1 + (dice.roll() & 3));
  add_media(made.rows, dice);
  for (PlaceholderRow& row : made.rows) {
    row.name_width = 80 + float(dice.roll(41));
    row.shade = 0.1f + 0.1f * float(dice.roll() >> 40) / float(1 << 24);
    for (float& line : row.lines) line = 120 + float(dice.roll(201));
    made.height += gap * unit + lines_height(row, unit);
    if (row.media_height > 0) made.height += row.media_height + 6 * unit;
  }
  return made;
}

// A band of light moves over the shapes. It stops outside of them some time after the user last touched the window.
void paint_placeholder(Ui& ui, const Placeholder& placeholder, const Rect& area) {
  constexpr double STEP = 1 / 30.;
  std::vector<Bar> bars = bars_in_sight(placeholder, area, ui.clip_rect());
  if (bars.empty()) return;
  const Colour base = palette::current().text_normal;
  const auto lit_at = [bars = std::move(bars), area, base](double time) {
    drawcore::Mesh mesh;
    for (const Bar& bar : bars) add_lit(mesh, bar, base, [&](float x) { return brightness(x, area, time); });
    return drawcore::Shape{std::move(mesh)};
  };
  if (prefs::applied().reduces_motion()) return (void)ui.painter().add(lit_at(0));
  const double last_sweep = std::ceil(looks_closely_until(ui.ctx()) / SWEEP) * SWEEP;
  paint_moving(ui.ctx(), ui.painter(), Pace::Smooth,
               [=](double time) { return time < last_sweep ? Pose{lit_at(time), STEP} : Pose{lit_at(0)}; });
}

}
