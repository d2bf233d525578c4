#include "ui/widgets/painted_shapes.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "drawcore/paths.h"
#include "local/prefs/applied.h"
#include "style/accent.h"
#include "style/colour_math.h"
#include "style/palette.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/remote_image.h"

namespace ui {

namespace {

constexpr float PI = std::numbers::pi_v<float>;

std::vector<Vec2> rounded_outline(const Rect& rect, const CornerRadii& corners) {
  std::vector<Vec2> points;
  drawcore::tessellator::rounded_rect_path(points, rect, corners);
  return points;
}

// Triangles between vertex 0 and each pair of neighbours in the closed ring of vertices that follows it.
void add_fan(drawcore::Mesh& mesh, uint32_t ring_size) {
  for (uint32_t i = 0; i < ring_size; ++i) mesh.indices.insert(mesh.indices.end(), {0, i + 1, (i + 1) % ring_size + 1});
}

}

void paint_switch_mark(Painter& painter, Vec2 center, bool on, Colour colour) {
  if (!prefs::applied().appearance.switch_icons) return;
  const auto line = [&](Vec2 from, Vec2 to) { painter.segment(center + from, center + to, {1.6f, colour}); };
  if (on) {
    line({-3.5f, 0}, {-1, 2.5f});
    line({-1, 2.5f}, {3.5f, -2.5f});
  } else {
    line({-3, -3}, {3, 3});
    line({-3, 3}, {3, -3});
  }
}

// A stroke with round ends and a round joint, drawn on a grid of 24 units.
void paint_check_mark(Painter& painter, Vec2 center, float box, Colour colour) {
  const float unit = box * 0.8f / 24;
  const Vec2 points[] = {center + Vec2{-6.5f, 0} * unit, center + Vec2{-2, 4.5f} * unit,
                         center + Vec2{6, -3.5f} * unit};
  painter.segment(points[0], points[1], {3 * unit, colour});
  painter.segment(points[1], points[2], {3 * unit, colour});
  for (const Vec2 point : points) painter.circle(point, 1.5f * unit, colour);
}

void paint_sparkle(Painter& painter, Vec2 center, float size, Colour colour) {
  std::vector<Vec2> points;
  for (const Vec2 corner :
       {Vec2{0, -1}, {0.28f, -0.28f}, {1, 0}, {0.28f, 0.28f}, {0, 1}, {-0.28f, 0.28f}, {-1, 0}, {-0.28f, -0.28f}})
    points.push_back(center + corner * size);
  painter.polygon(std::move(points), colour);
}

void paint_circular_arrow_icon(Painter& painter, const Rect& rect, Colour colour) {
  std::vector<Vec2> arc;
  for (int degrees = -40; degrees <= 240; degrees += 20) {
    const float angle = float(degrees) * PI / 180;
    arc.push_back(rect.center() + Vec2{std::cos(angle), std::sin(angle)} * (0.36f * rect.width()));
  }
  const Vec2 head = arc.front();
  painter.polyline(std::move(arc), {1.3f, colour});
  painter.polygon({head + Vec2{2.6f, 0.6f}, head + Vec2{-2.2f, 0.8f}, head + Vec2{0.4f, -3}}, colour);
}

void paint_gradient_rect(Ui& ui, const Rect& rect, float radius, Colour left, Colour right) {
  const std::vector<Vec2> outline = rounded_outline(rect, CornerRadii::same(radius));
  ui.painter().mesh(smooth_shape(ui, rect.center(), outline, [&](Vec2 pos) {
    const float t = std::clamp((pos.x - rect.min.x) / std::max(rect.width(), 1.f), 0.f, 1.f);
    return drawcore::Vertex{.pos = pos, .colour = colour_math::mix(left, right, t)};
  }));
}

// Ten lobes, coloured from top to bottom.
void paint_seal_badge(Ui& ui, Vec2 center, Seal seal) {
  constexpr float DIAMETER = 18;
  constexpr uint32_t POINTS = 80;
  constexpr struct {
    Colour top, bottom, glyph;
    const char* icon;
  } LOOKS[] = {{palette::WHITE, palette::WHITE, {78, 80, 88, 255}, icons::HOUSE},
               {{201, 121, 242, 255}, {245, 144, 190, 255}, palette::WHITE, icons::HOUSE},
               {palette::GREEN, palette::GREEN, palette::WHITE, icons::CHECK},
               {palette::ACCENT, palette::ACCENT, palette::WHITE, icons::PEOPLE}};
  const auto& look = LOOKS[size_t(seal)];
  std::vector<Vec2> outline;
  for (uint32_t i = 0; i < POINTS; ++i) {
    const float turn = 2 * PI * float(i) / POINTS;
    const float radius = (7.385f - 0.615f * std::cos(10 * turn)) * DIAMETER / 16;
    outline.push_back(center + Vec2{std::sin(turn), -std::cos(turn)} * radius);
  }
  ui.painter().mesh(smooth_shape(ui, center, outline, [&](Vec2 pos) {
    const float share = std::clamp((pos.y - center.y) / DIAMETER + 0.5f, 0.f, 1.f);
    return drawcore::Vertex{.pos = pos, .colour = colour_math::mix(look.top, look.bottom, share)};
  }));
  paint_icon(ui.painter(), center, look.icon, 10, look.glyph);
}

void paint_window_glyph(Painter& painter, Vec2 center, WindowGlyph glyph, Colour colour) {
  const LineStyle line{1, colour};
  const auto box = [&](Vec2 from, Vec2 to) {
    // A rectangle's line is drawn outside its edge; here it is centred on the edge.
    painter.rect(Rect{center + from, center + to}.grown(-0.5f), CornerRadii::same(0.5f), {}, line);
  };
  switch (glyph) {
  case WindowGlyph::Close:
    painter.segment(center + Vec2{-5, -5}, center + Vec2{5, 5}, line);
    painter.segment(center + Vec2{-5, 5}, center + Vec2{5, -5}, line);
    break;
  case WindowGlyph::Maximise:
    box({-4.5f, -4.5f}, {4.5f, 4.5f});
    break;
  case WindowGlyph::Restore: {
    box({-4.5f, -2.5f}, {2.5f, 4.5f});
    std::vector<Vec2> behind{center + Vec2{-2.5f, -4.5f}};
    for (int i = 0; i <= 4; ++i) {
      const float angle = (float(i) * 22.5f - 90) * PI / 180;
      behind.push_back(center + Vec2{3, -3} + Vec2{std::cos(angle), std::sin(angle)} * 1.5f);
    }
    behind.push_back(center + Vec2{4.5f, 2.5f});
    painter.polyline(std::move(behind), line);
    break;
  }
  case WindowGlyph::Minimise:
    painter.rect({center + Vec2{-5, -1}, center + Vec2{5, 0}}, {}, colour);
    break;
  }
}

void paint_soft_shadow(Painter& painter, Vec2 left, float right, float intensity) {
  if (intensity <= 0) return;
  constexpr uint32_t POINTS = 48;
  const float width = right - left.x;
  const Vec2 center{(left.x + right) / 2, left.y + 4};
  const Colour core = palette::black(uint8_t(std::clamp(intensity * 0.52f * 255, 0.f, 255.f)));
  drawcore::Mesh mesh;
  mesh.vertices.push_back({.pos = center, .colour = core});
  for (const bool outer : {false, true}) {
    const Vec2 radii = outer ? Vec2{0.75f * width + 10, 59} : Vec2{0.75f * width - 10, 39};
    for (uint32_t i = 0; i < POINTS; ++i) {
      const float angle = float(i) * 2 * PI / POINTS;
      mesh.vertices.push_back(
          {.pos = center + Vec2{std::cos(angle), std::sin(angle)} * radii, .colour = outer ? Colour{} : core});
    }
  }
  add_fan(mesh, POINTS);
  for (uint32_t i = 0; i < POINTS; ++i) {
    const uint32_t a = 1 + i, b = 1 + (i + 1) % POINTS;
    mesh.indices.insert(mesh.indices.end(), {a, a + POINTS, b + POINTS, a, b + POINTS, b});
  }
  painter.mesh(std::move(mesh));
}

// The banner slides up behind the list that scrolls over it, and fades.
void paint_scrolling_banner(Ui& ui, const Rect& area, std::string_view address, float scrolled) {
  constexpr float HEIGHT = 130, GONE_AT = 88, LIFT = 90;
  const float opacity = std::clamp(1 - scrolled / GONE_AT, 0.f, 1.f);
  if (opacity <= 0) return;
  const float lift = std::clamp(scrolled * LIFT / GONE_AT, 0.f, LIFT);
  const Rect banner = Rect::from_size({area.min.x, area.min.y - lift}, {area.width(), HEIGHT});
  const TextureLoad load = ui.ctx().load_texture(address, {.pixels = banner.size() * ui.ctx().pixels_per_point()});
  const auto* texture = std::get_if<Texture>(&load);
  const Rect visible = banner.intersect(area);
  if (!texture || visible.height() <= 0.5f) return;

  const Rect uv = cover_uv(texture->size, banner.size());
  const auto at = [&](Vec2 pos) {
    return drawcore::Vertex{.pos = pos,
                            .uv = uv.min + (pos - banner.min) / banner.size() * uv.size(),
                            .colour = palette::WHITE.scaled(opacity)};
  };
  drawcore::Mesh mesh = smooth_shape(ui, visible.center(), rounded_outline(visible, {.nw = 8}), at);
  mesh.texture = texture->key;
  ui.painter().mesh(std::move(mesh));
}

// The inside at full strength, and a rim of one pixel that fades out.
drawcore::Mesh smooth_shape(const Ui& ui, Vec2 center, std::span<const Vec2> outline,
                            FunctionRef<drawcore::Vertex(Vec2)> vertex_at) {
  drawcore::Mesh mesh{.vertices = {vertex_at(center)}};
  const auto count = uint32_t(outline.size());
  const float half_pixel = 0.5f / ui.ctx().pixels_per_point();
  for (uint32_t i = 0; i < count; ++i) {
    const Vec2 along = outline[(i + 1) % count] - outline[(i + count - 1) % count];
    const Vec2 outwards = Vec2{along.y, -along.x} * (half_pixel / std::max(std::hypot(along.x, along.y), 1e-6f));
    mesh.vertices.push_back(vertex_at(outline[i] - outwards));
    mesh.vertices.push_back(vertex_at(outline[i] + outwards));
    mesh.vertices.back().colour = {};
  }
  for (uint32_t i = 0; i < count; ++i) {
    const uint32_t a = 2 * i + 1, b = 2 * ((i + 1) % count) + 1;
    mesh.indices.insert(mesh.indices.end(), {0, a, b, a, a + 1, b + 1, a, b + 1, b});
  }
  return mesh;
}

}
