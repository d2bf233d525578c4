#include "ui/call/panel/ping_chart.h"

#include <algorithm>

#include "style/fonts.h"
#include "style/palette.h"
#include "text/format/time_texts.h"

namespace ui::call {
namespace {

using namespace std::chrono;

constexpr duration<float> WINDOW = minutes(5);
constexpr uint32_t SCALES[] = {20, 40, 60, 80, 100, 150, 200, 300, 400, 500, 1000, 2000, 5000};

float x_of(const Rect& plot, duration<float> age) {
  return plot.max.x - plot.width() * (age / WINDOW);
}

void paint_grid(Painter& painter, const Rect& plot, float label_right, uint32_t scale) {
  for (const uint32_t halves : {0, 1, 2}) {
    const float y = plot.max.y - plot.height() * float(halves) / 2;
    painter.segment({plot.min.x, y}, {plot.max.x, y}, {1, palette::faint(31)});
    painter.text({label_right, y}, RIGHT_CENTER, std::to_string(uint64_t(scale) * halves / 2), fonts::plain(10.5f),
                 palette::current().text_muted);
  }
}

// The even minutes, where their labels have room.
void paint_times(Painter& painter, const Rect& plot) {
  const auto now = format::to_local(format::now_ms());
  if (!now) return;
  for (auto mark = floor<minutes>(*now); x_of(plot, *now - mark) >= plot.min.x + 20; mark -= minutes(1)) {
    const float x = x_of(plot, *now - mark);
    const auto minute = uint32_t((mark - floor<days>(mark)).count());
    if (x > plot.max.x - 16 || minute % 2 != 0) continue;
    const std::string time = format::clock_time(minute);
    painter.text({x, plot.max.y + 11}, CENTER, std::string_view(time).substr(time.starts_with('0')),
                 fonts::plain(10.5f), palette::current().text_muted);
  }
}

void paint_area(Painter& painter, const std::vector<Vec2>& points, float bottom) {
  constexpr Colour AT_LINE{10, 45, 25, 70};
  drawcore::Mesh mesh;
  for (const Vec2 point : points) {
    mesh.vertices.push_back({.pos = point, .colour = AT_LINE});
    mesh.vertices.push_back({.pos = {point.x, bottom}});
  }
  for (uint32_t i = 0; i + 2 < mesh.vertices.size(); i += 2)
    mesh.indices.insert(mesh.indices.end(), {i, i + 1, i + 2, i + 1, i + 2, i + 3});
  painter.mesh(std::move(mesh));
}

}

uint32_t ping_chart_scale(const PingHistory& history) {
  uint32_t longest = 0;
  for (const voice_call::PingSample& sample : history) longest = std::max(longest, sample.milliseconds);
  const auto* scale = std::ranges::lower_bound(SCALES, longest);
  return scale == std::end(SCALES) ? longest : *scale;
}

std::vector<Vec2> ping_chart_points(const PingHistory& history, voice_call::Time now, const Rect& plot,
                                    uint32_t scale) {
  std::vector<Vec2> points;
  for (const voice_call::PingSample& sample : history) {
    const duration<float> age = now - std::min(sample.at, now);
    const float height = std::min(float(sample.milliseconds) / float(scale), 1.f) * plot.height();
    if (age <= WINDOW) points.push_back({x_of(plot, age), plot.max.y - height});
  }
  return points;
}

void draw_ping_chart(Ui& ui, const PingHistory& history) {
  const Rect chart = ui.allocate({ui.available_width(), 104}).rect;
  const Rect plot{chart.min + Vec2{10, 10}, chart.max - Vec2{30, 22}};
  const uint32_t scale = ping_chart_scale(history);
  Painter& painter = ui.painter();
  painter.rect(chart, CornerRadii::same(6), palette::current().bg_tertiary);
  paint_grid(painter, plot, chart.max.x - 8, scale);
  paint_times(painter, plot);

  const std::vector<Vec2> points = ping_chart_points(history, steady_clock::now(), plot, scale);
  if (points.empty()) {
    painter.text(plot.center(), CENTER, i18n::translate("Measuring…"), fonts::plain(12), palette::current().text_muted);
    return;
  }
  if (points.size() > 1) {
    paint_area(painter, points, plot.max.y);
    painter.polyline(points, {2, palette::GREEN});
  }
  painter.circle(points.back(), 3, palette::GREEN);
}

}
