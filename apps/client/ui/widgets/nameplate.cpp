/*
 * Paints a user's nameplate behind a row: first a wash of colour over the row, then the picture at
 * its right end. Both follow the row's rounded outline, which add_strip cuts into upright strips
 * and adds to a mesh as triangles. The look decides how strong the two are.
 */
#include "ui/widgets/nameplate.h"

#include <algorithm>
#include <cmath>
#include <span>
#include <vector>

#include "discord/model/user.h"
#include "drawcore/paths.h"
#include "style/colour_math.h"
#include "style/palette.h"

namespace ui {
namespace {

using Outline = std::vector<Vec2>;

// The part of a convex shape on one side of a vertical line.
Outline cut(const Outline& shape, float x, bool keeps_right) {
  // Points on the line count as inside. Where two neighbours differ in this, their x differs too,
  // so the division below is never by zero.
  const auto inside = [&](Vec2 point) { return keeps_right ? point.x >= x : point.x <= x; };
  Outline kept;
  for (size_t i = 0; i < shape.size(); ++i) {
    const Vec2 from = shape[i], to = shape[(i + 1) % shape.size()];
    if (inside(from)) kept.push_back(from);
    if (inside(from) != inside(to)) kept.push_back({x, std::lerp(from.y, to.y, (x - from.x) / (to.x - from.x))});
  }
  return kept;
}

// The row between two places, as triangles around its first corner.
void add_strip(drawcore::Mesh& mesh, const Outline& row, float left, float right,
               FunctionRef<drawcore::Vertex(Vec2)> vertex_at) {
  const Outline strip = cut(cut(row, left, true), right, false);
  if (strip.size() < 3) return;
  const auto first = uint32_t(mesh.vertices.size());
  for (const Vec2 corner : strip) mesh.vertices.push_back(vertex_at(corner));
  // A fan covers the strip because it is convex: four corners give the triangles 0, 1, 2 and 0, 2,
  // 3. The indices start at `first`, since the mesh may already hold other strips.
  for (uint32_t i = 1; i + 1 < strip.size(); ++i)
    mesh.indices.insert(mesh.indices.end(), {first, first + i, first + i + 1});
}

// How strong the colour is at a share of the row's width. It changes evenly between two stops.
struct Stop {
  float at, alpha;
};

std::vector<Stop> wash_of(const NameplateLook& look) {
  constexpr float HINT = 20 / 255.f, HOVERED = 77 / 255.f;
  if (look.row == NameplateLook::Account) return {{0, 26 / 255.f}, {1, look.hovered ? HOVERED : 0.4f}};
  const bool lit = look.row == NameplateLook::Member && look.hovered;
  // Being selected outweighs being hovered, and hovering changes the wash of a Member row but not
  // of a Conversation.
  return {{0, 0}, {0.2f, HINT}, {0.5f, HINT}, {1, look.selected ? 128 / 255.f : lit ? HOVERED : 0.2f}};
}

float picture_strength(const NameplateLook& look) {
  if (look.row == NameplateLook::Account) return 0.4f;
  if (look.selected) return 0.9f;
  return look.row == NameplateLook::Conversation && look.hovered ? 0.4f : 0.6f;
}

void paint_wash(Ui& ui, const Rect& row, const Outline& outline, uint32_t rgb, std::span<const Stop> stops) {
  const Colour colour = colour_math::from_rgb(rgb);
  drawcore::Mesh mesh;
  for (size_t i = 1; i < stops.size(); ++i) {
    const Stop &from = stops[i - 1], &to = stops[i];
    add_strip(mesh, outline, row.min.x + from.at * row.width(), row.min.x + to.at * row.width(), [&](Vec2 pos) {
      // With stops at 0.5 and 1, a corner at three quarters of the row has a share of 0.5. The
      // stops must rise, as two at the same place would divide by zero.
      const float share = ((pos.x - row.min.x) / row.width() - from.at) / (to.at - from.at);
      return drawcore::Vertex{.pos = pos, .colour = colour.scaled(std::lerp(from.alpha, to.alpha, share))};
    });
  }
  ui.painter().mesh(std::move(mesh));
}

// The plate's picture is at the row's right end, in its own proportions.
void paint_picture(Ui& ui, const Rect& row, const Outline& outline, const Texture& picture, float strength) {
  const float width = row.height() * std::max(picture.size.x, 1.f) / std::max(picture.size.y, 1.f);
  const float left = row.max.x - width;
  drawcore::Mesh mesh{.texture = picture.key};
  // If the picture is wider than the row, its left part is cut off: at 160 in a row of 100, the
  // strip begins at 60 / 160 of the picture.
  add_strip(mesh, outline, std::max(left, row.min.x), row.max.x, [&](Vec2 pos) {
    return drawcore::Vertex{.pos = pos,
                            .uv = {(pos.x - left) / width, (pos.y - row.min.y) / row.height()},
                            .colour = palette::WHITE.scaled(strength)};
  });
  ui.painter().mesh(std::move(mesh));
}

}

void paint_nameplate(Ui& ui, const Rect& row, float radius, const User& user, const NameplateLook& look) {
  const std::string address = nameplate_url(user);
  // Leaves before load_texture, so a row out of sight doesn't ask for its picture.
  if (address.empty() || !ui.painter().visible() || !ui.is_visible(row) || !row.positive()) return;
  Outline outline;
  drawcore::tessellator::rounded_rect_path(outline, row, CornerRadii::same(radius));
  if (const auto rgb = nameplate_color(user)) paint_wash(ui, row, outline, *rgb, wash_of(look));
  // Until there is a texture, the row shows just the wash.
  const TextureLoad load = ui.ctx().load_texture(address, {.pixels = row.size() * ui.ctx().pixels_per_point()});
  if (const auto* picture = std::get_if<Texture>(&load))
    paint_picture(ui, row, outline, *picture, picture_strength(look));
}

}
