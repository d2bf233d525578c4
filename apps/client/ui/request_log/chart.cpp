#include "ui/request_log/chart.h"

#include <algorithm>

#include <fmt/format.h>

#include "style/fonts.h"
#include "style/palette.h"

namespace ui::request_log {
namespace {

Colour halved(Colour colour) {
  const auto half = [](uint8_t part) { return uint8_t((part + 1) / 2); };
  return {half(colour.r), half(colour.g), half(colour.b), half(colour.a)};
}

}

void draw_chart(Ui& ui, const discord::reqlog::RequestLogMinute& minute) {
  constexpr float HEIGHT = 40, EDGE = 3, GAP = 1, FOR_SCALE = 40;
  constexpr int LOWEST_SCALE = 5;
  const auto& colours = palette::current();
  const Rect chart = ui.allocate({ui.available_width(), HEIGHT}).rect;
  ui.painter().rect(chart, CornerRadii::same(6), Colour{6, 6, 6, 10});

  int scale = LOWEST_SCALE;
  for (const auto& [api, media] : minute.buckets) scale = std::max(scale, api + media);
  const float width = (chart.width() - FOR_SCALE) / float(minute.buckets.size());
  const float unit = (HEIGHT - 2 * EDGE) / float(scale);
  const Colour media_colour = halved(colours.text_muted);
  for (size_t i = 0; i < minute.buckets.size(); ++i) {
    // The log's first bucket is the oldest second.
    const auto& [api, media] = minute.buckets[minute.buckets.size() - 1 - i];
    const float left = chart.min.x + FOR_SCALE + float(i) * width;
    float base = chart.max.y - EDGE;
    const auto draw_bar = [&](int count, Colour colour) {
      if (count == 0) return;
      const float top = base - float(count) * unit;
      ui.painter().rect({{left + GAP, top}, {left + width - GAP, base}}, CornerRadii::same(1), colour);
      base = top;
    };
    draw_bar(media, media_colour);
    draw_bar(api, colours.accent);
  }
  ui.painter().text(chart.min + Vec2{6, 4}, LEFT_TOP, fmt::format("{}/s", scale), fonts::plain(11), colours.text_muted);
}

}
