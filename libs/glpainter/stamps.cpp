/*
 * Composes a small area on the processor from one plain colour and one picture above it. stamp()
 * looks for the two topmost pieces in the place, fetches the picture's texels from the pending
 * uploads and has exact_place() prove that texels and pixels coincide. Then it fills the result
 * with the ground's colour and blends the overlapping texels over it. Whenever a condition fails
 * it returns nothing.
 */
#include "glpainter/stamps.h"

#include <algorithm>
#include <cmath>
#include <ranges>

#include "glpainter/cores.h"

namespace glpainter {
namespace {

using drawcore::Colour, drawcore::Mesh, drawcore::RgbaImage;
using toolkit::Vec2;

// Searches from the last upload, because that one decides what the texture holds. Null if it isn't
// a colour picture or doesn't start at the texture's corner.
const RgbaImage* new_picture(const drawcore::TextureDelta& delta, drawcore::TextureKey texture) {
  for (const auto& [key, upload] : delta.uploads | std::views::reverse) {
    if (key != texture) continue;
    const auto* picture = std::get_if<std::shared_ptr<const RgbaImage>>(&upload.image);
    return picture && upload.at.value_or(drawcore::PixelSize{}) == drawcore::PixelSize{} ? picture->get() : nullptr;
  }
  return nullptr;
}

// Where the whole picture is, if the piece shows it without scaling, tinting or rounded corners.
std::optional<PixelRect> exact_place(const Mesh& mesh, Piece piece, const RgbaImage& picture, float scale) {
  constexpr float SAME = 0.01f;  // pixels
  const Vec2 size{float(picture.width), float(picture.height)};
  // Without scaling, each vertex gives the same corner: if a picture 100 pixels wide starts at 40,
  // u = 0 gives 40 - 0 and u = 0.5 gives 90 - 50.
  const auto corner_by = [&](const drawcore::Vertex& vertex) { return vertex.pos * scale - vertex.uv * size; };
  const auto vertices = std::span(mesh.vertices).subspan(piece.first_vertex, piece.vertex_count);
  const Vec2 corner{std::round(corner_by(vertices[0]).x), std::round(corner_by(vertices[0]).y)};
  for (const drawcore::Vertex& vertex : vertices)
    if (const Vec2 off = corner_by(vertex) - corner; !(std::abs(off.x) + std::abs(off.y) < SAME)) return {};

  const PixelRect place = PixelRect{0, 0, int(picture.width), int(picture.height)}.moved(int(corner.x), int(corner.y));
  // Works on this function's own copy of the piece, and has to run before the cores are compared.
  find_cores(mesh, scale, piece);
  const bool is_whole = piece.cores[0] == place.intersect(piece.clip);
  return is_whole && piece.core_colour == Colour{255, 255, 255, 255} ? std::optional(place) : std::nullopt;
}

// Blends like the shader for pictures: no texel is brighter than its alpha, unless that is 0.
Colour over(Colour texel, Colour ground) {
  // A texel with alpha 0 but a colour adds light, so it isn't limited. Otherwise 100 with alpha
  // 128 over 200 gives 100 + 100 = 200.
  const uint8_t most = texel.a == 0 ? 255 : texel.a;
  const auto blend = [&](uint8_t above, uint8_t below) {
    return uint8_t(std::min(std::min(above, most) + (below * (255 - texel.a) + 127) / 255, 255));
  };
  return {blend(texel.r, ground.r), blend(texel.g, ground.g), blend(texel.b, ground.b), 255};
}

}

std::optional<RgbaImage> stamp(const PixelRect& place, std::span<const drawcore::ClipPrimitive> items,
                               std::span<const Piece> pieces, const drawcore::TextureDelta& delta, float scale) {
  // Later pieces lie above earlier ones, so the first match from the end is the topmost.
  auto from_top =
      pieces | std::views::reverse | std::views::filter([&](const Piece& piece) { return piece.shows_in(place); });
  const auto top = from_top.begin();
  if (top == from_top.end() || top->ink != Ink::Picture) return {};
  const auto ground = std::next(top);
  const RgbaImage* picture = new_picture(delta, top->texture);
  // The second piece must cover the whole place; then nothing below it can matter.
  if (!picture || ground == from_top.end() || !ground->hides(place)) return {};
  const auto at = exact_place(std::get<Mesh>(items[top->item].primitive), *top, *picture, scale);
  if (!at) return {};

  const Colour colour = ground->core_colour;
  RgbaImage pixels{uint32_t(place.width()), uint32_t(place.height()), std::vector(size_t(place.area()), colour)};
  const PixelRect shown = at->intersect(top->clip).intersect(place);
  if (shown.empty()) return pixels;
  for (int y = shown.top; y < shown.bottom; ++y) {
    // Both indices count from their own picture's corner: with the picture at (10, 20) and 100
    // wide, pixel (15, 22) is texel 2 * 100 + 5.
    const Colour* from = &picture->pixels[size_t((y - at->top) * at->width() + shown.left - at->left)];
    Colour* to = &pixels.pixels[size_t((y - place.top) * place.width() + shown.left - place.left)];
    std::transform(from, from + shown.width(), to, [colour](Colour texel) { return over(texel, colour); });
  }
  return pixels;
}

}
