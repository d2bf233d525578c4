#include "ui/profile/profile_colours.h"

#include <algorithm>
#include <utility>

#include "local/prefs/applied.h"
#include "style/colour_math.h"

namespace ui::profile {
namespace {

using drawcore::Shape;
using drawcore::shape::List, drawcore::shape::RectangleSpec;
using palette::Palette;

bool is_dark(uint32_t rgb) {
  const auto [r, g, b] = colour_math::channels_of(rgb);
  return 1 - (0.299f * r + 0.587f * g + 0.114f * b) / 255 > 0.5f;
}

// Three fifths of the way to black or white.
Colour surface(uint32_t rgb, bool dark) {
  constexpr float SHARE = 0.6f;
  const float target = dark ? 0 : 255 * SHARE;
  const auto mixed = [=](uint8_t channel) {
    return uint8_t(std::clamp(float(channel) * (1 - SHARE) + target + 0.5f, 0.f, 255.f));
  };
  const Colour colour = colour_math::from_rgb(rgb);
  return {mixed(colour.r), mixed(colour.g), mixed(colour.b), 255};
}

Shape rectangle(const Rect& rect, const CornerRadii& corners, Colour fill, drawcore::LineStyle line = {}) {
  return {RectangleSpec{.rect = rect, .corners = corners, .fill = fill, .line = line}};
}

CornerRadii shrunk(const CornerRadii& corners, float by) {
  const auto less = [by](float radius) { return std::max(radius - by, 0.f); };
  return {less(corners.nw), less(corners.ne), less(corners.sw), less(corners.se)};
}

Shape gradient(const Rect& rect, Colour top, Colour bottom) {
  drawcore::Mesh mesh;
  mesh.add_textured_rect(rect, {}, top);
  for (drawcore::Vertex& vertex : mesh.vertices)
    if (vertex.pos.y == rect.max.y) vertex.colour = bottom;
  return {std::move(mesh)};
}

// The first colour down to the end of the band, from there on it turns into the second.
void add_gradient(List& shapes, const Rect& rect, const CornerRadii& corners, float band, Colour top, Colour bottom) {
  const float rounded = std::max(corners.sw, corners.se), end = rect.max.y - rounded;
  const float begin = std::min(rect.min.y + band, end);
  shapes.push_back(rectangle(rect, corners, top));
  shapes.push_back(rectangle({{rect.min.x, rect.max.y - std::max(2 * rounded, 1.f)}, rect.max}, corners, bottom));
  shapes.push_back(gradient({{rect.min.x, begin}, {rect.max.x, end}}, top, bottom));
}

}

std::optional<Theme> theme_of(const discord::model::UserProfile* profile) {
  if (!profile || !prefs::applied().appearance.profile_themes) return {};
  const auto colours = discord::model::theme_colors(*profile);
  if (!colours) return {};
  const auto [primary, accent] = *colours;
  const bool dark = is_dark(primary);
  return Theme{primary, accent, surface(primary, dark), surface(accent, dark), dark};
}

Palette palette_on(const std::optional<Theme>& theme) {
  Palette colours = palette::current();
  if (!theme) return colours;
  static const Palette DARK = palette::for_theme("dark"), LIGHT = palette::for_theme("light");
  const Palette& built_in = theme->dark ? DARK : LIGHT;
  const auto ink = [&](uint8_t strength) {
    const uint8_t channel = theme->dark ? strength : 0;
    return Colour{channel, channel, channel, strength};
  };
  colours.text_normal = ink(245);
  colours.text_muted = ink(194);
  colours.header_secondary = ink(224);
  colours.header_primary = built_in.header_primary;
  colours.interactive_normal = built_in.interactive_normal;
  colours.text_link = built_in.text_link;
  colours.light = built_in.light;
  return colours;
}

Shape card_shape(const Rect& rect, const std::optional<Theme>& theme) {
  constexpr float RADIUS = 8, BORDER = 2;
  if (theme) return framed_card_shape(rect, theme, {.corners = CornerRadii::same(RADIUS), .border = BORDER});
  return {List{rectangle(rect.grown(1), CornerRadii::same(RADIUS + 1), {20, 20, 20, 20}),
               rectangle(rect, CornerRadii::same(RADIUS), palette::current().bg_window)}};
}

Shape framed_card_shape(const Rect& rect, const std::optional<Theme>& theme, const CardFrame& frame) {
  List shapes;
  if (!theme) {
    const Palette& colours = palette::current();
    shapes.push_back(rectangle(rect, frame.corners, colours.bg_secondary_alt));
    shapes.push_back(rectangle(rect, frame.corners, {}, {1, colours.border}));
    return {std::move(shapes)};
  }
  if (frame.border > 0)
    add_gradient(shapes, rect, frame.corners, frame.band, colour_math::from_rgb(theme->primary),
                 colour_math::from_rgb(theme->accent));
  add_gradient(shapes, rect.grown(-frame.border), shrunk(frame.corners, frame.border), frame.band, theme->top,
               theme->bottom);
  return {std::move(shapes)};
}

Shape fading_shape(const Rect& rect, float radius, float length, Colour top, Colour rest) {
  const Rect band{rect.min, {rect.max.x, rect.min.y + std::max(2 * radius, 1.f)}};
  const float begin = rect.min.y + radius, end = std::min(rect.min.y + length, rect.max.y - radius);
  return {List{rectangle(rect, CornerRadii::same(radius), rest), rectangle(band, {.nw = radius, .ne = radius}, top),
               gradient({{rect.min.x, begin}, {rect.max.x, end}}, top, rest)}};
}

Colour quiet_text(const Palette& colours) {
  if (colours.text_normal.a < 255) return colours.header_secondary;
  return colours.light ? colours.text_muted : Colour{181, 186, 193, 255};
}

}
