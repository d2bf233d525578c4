#include "ui/widgets/theme_gradient.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <optional>

#include "drawcore/mesh.h"
#include "drawcore/paths.h"
#include "style/colour_math.h"

namespace ui {
namespace {

using palette::Gradient, palette::Palette;

constexpr uint32_t COLUMNS = 256, MIN_ROWS = 32, MAX_ROWS = 512;

// An angle of 0 points up, 90 to the right, as in style sheets.
Colour colour_at(const Gradient& gradient, Vec2 at, Vec2 size) {
  const float angle = gradient.angle * std::numbers::pi_v<float> / 180;
  const float sine = std::sin(angle), cosine = std::cos(angle);
  const float length = std::max(std::abs(size.y * cosine) + std::abs(size.x * sine), 1.f);
  const float t = ((at.x - size.x / 2) * sine - (at.y - size.y / 2) * cosine) / length + 0.5f;
  const auto& stops = gradient.stops;
  const auto next = std::ranges::find_if(stops, [t](const palette::Stop& stop) { return stop.at >= t; });
  if (next == stops.begin()) return next->colour;
  if (next == stops.end()) return stops.back().colour;
  const auto last = next - 1;
  return colour_math::mix(last->colour, next->colour, std::clamp((t - last->at) / (next->at - last->at), 0.f, 1.f));
}

drawcore::RgbaImage picture_of(const Gradient& gradient, uint32_t rows) {
  drawcore::RgbaImage image{COLUMNS, rows, {}};
  image.pixels.reserve(size_t(COLUMNS) * rows);
  for (uint32_t y = 0; y < rows; ++y) {
    for (uint32_t x = 0; x < COLUMNS; ++x)
      image.pixels.push_back(colour_at(gradient, {float(x) + 0.5f, float(y) + 0.5f}, {COLUMNS, float(rows)}));
  }
  return image;
}

struct GradientTexture {
  Gradient gradient;
  uint32_t rows = 0;
  std::optional<drawcore::OwnedTexture> texture;
};

// One picture for the whole window, made anew when the theme or the window's proportions change.
drawcore::TextureKey window_gradient(Context& ctx, const Gradient& gradient) {
  const Vec2 screen = ctx.screen_rect().size();
  const auto rows =
      uint32_t(std::clamp(std::round(screen.y * COLUMNS / std::max(screen.x, 1.f)), float(MIN_ROWS), float(MAX_ROWS)));
  auto& kept = ctx.data().get_or_insert<GradientTexture>(Id::of("theme_gradient"));
  if (!kept.texture || kept.rows != rows || kept.gradient != gradient)
    kept = {gradient, rows, ctx.make_texture("theme-gradient", picture_of(gradient, rows))};
  return kept.texture->key();
}

bool has_gradient(const Palette& palette) {
  return palette.gradient && !palette.gradient->stops.empty();
}

Colour pane_colour(const Palette& palette, Pane pane) {
  return palette.dim.scaled(std::clamp(palette.dim_alpha[size_t(pane)], 0.f, 1.f));
}

}

Colour panel_fill(const Palette& palette, Colour plain) {
  return has_gradient(palette) ? Colour{} : plain;
}

void paint_theme_gradient(Context& ctx, Painter& painter, const Rect& rect, float radius, Pane pane) {
  const Palette& palette = palette::current();
  if (!has_gradient(palette)) return;
  const Rect screen = ctx.screen_rect();
  const Vec2 size{std::max(screen.width(), 1.f), std::max(screen.height(), 1.f)};
  const Rect uv{(rect.min - screen.min) / size, (rect.max - screen.min) / size};
  const auto corners = CornerRadii::same(radius);
  painter.image(window_gradient(ctx, *palette.gradient), rect, uv, palette::WHITE, corners);
  painter.rect(rect, corners, pane_colour(palette, pane));
}

Colour sample_gradient(const Gradient& gradient, const Rect& spanned, Vec2 at) {
  return colour_at(gradient, at - spanned.min, spanned.size());
}

Colour theme_surface_colour(const Context& ctx, Vec2 at, Pane pane, Colour plain) {
  const Palette& palette = palette::current();
  if (!has_gradient(palette)) return plain;
  const Rect screen = ctx.screen_rect();
  const Colour behind = colour_at(*palette.gradient, at - screen.min, screen.size());
  return colour_math::over(pane_colour(palette, pane), behind);
}

}
