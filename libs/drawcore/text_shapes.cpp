#include "drawcore/text_shapes.h"

#include <cmath>

#include "drawcore/text/galley.h"

namespace drawcore::tessellator {

void tessellate_text(const shape::TextSpec& text, const TextTarget& target, Mesh& out) {
  const float scale = target.pixels_per_point;
  const toolkit::Vec2 origin{std::round(text.pos.x * scale) / scale, std::round(text.pos.y * scale) / scale};
  for (const text::Row& row : text.galley->rows) {
    if (row.mesh.empty() || !row.mesh_bounds.moved(origin).intersects(target.clip)) continue;
    Mesh mesh = row.mesh;
    for (Vertex& vertex : mesh.vertices) {
      vertex.pos += origin;
      vertex.uv = vertex.uv / toolkit::Vec2{float(target.font_texture[0]), float(target.font_texture[1])};
      if (vertex.colour == PLACEHOLDER_COLOUR) vertex.colour = text.fallback;
      if (text.override_colour) vertex.colour = *text.override_colour;
      vertex.colour = vertex.colour.scaled(text.opacity);
    }
    out.append(std::move(mesh));
  }
}

std::vector<EmojiQuad> collect_emoji_quads(const shape::TextSpec&, const TextTarget&) {
  return {};
}

void append_emoji_quads(std::span<const EmojiQuad>, const toolkit::Rect&, std::vector<ClipPrimitive>&) {}

}
