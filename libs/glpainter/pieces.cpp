/*
 * Cuts the meshes of a frame into pieces that can be compared with those of another frame.
 * cut_into_pieces walks the items in paint order, carries the text mode from paint callbacks to
 * the meshes after them, and gives each visible mesh to a Cutter. The Cutter collects triangles
 * into groups, joins neighbouring letters into lines, drops what lies outside the clip, and has
 * take_looks hash the rest. A piece holds ranges into the vertices and indices of its own mesh, so
 * it means something only together with its item.
 */
#include "glpainter/pieces.h"

#include <algorithm>
#include <any>
#include <bit>
#include <cmath>

#include "base/log.h"
#include "glpainter/cores.h"

namespace glpainter {
namespace {

using drawcore::ClipPrimitive, drawcore::Mesh, drawcore::TextAntialiasing, drawcore::TextureKey;
using drawcore::Vertex;
using toolkit::Rect, toolkit::Vec2;

constexpr TextureKey FONT{};
constexpr int LONGEST_LINE = 512;    // the widest piece of letters, in pixels
constexpr float LARGEST_GAP = 24;    // between two letters of a piece, in pixels
constexpr int LEAST_CORE = 32;       // pixels; smaller ones cover nothing of interest
constexpr float FURTHEST = 1 << 28;  // pixels

// Converting a float beyond the range of int is undefined, hence the clamp. The limit of 2^28 also
// leaves room for the difference of two results, at most 2^29.
int to_int(float value) {
  return int(std::clamp(value, -FURTHEST, FURTHEST));
}

PixelRect clip_in_pixels(const Rect& clip, const FrameScale& scale) {
  const auto view = drawcore::PixelViewport::from_points(clip, scale.pixels_per_point, scale.screen);
  return {view.left, view.top, view.left + view.width, view.top + view.height};
}

// Triangles that share vertices, and everything between their first and last vertex.
struct Group {
  uint32_t first_vertex, last_vertex, first_index, end_index;
};

// Needs a whole triangle at `first_index`. A later triangle joins if its lowest vertex isn't
// beyond the highest so far: with the indices 0 1 2, 0 2 3, 4 5 6, the second joins since 0 <= 2,
// the third doesn't since 4 > 3, and the group ends at index 6.
Group next_group(const Mesh& mesh, uint32_t first_index) {
  const auto& indices = mesh.indices;
  const auto lowest = [&](uint32_t i) { return std::min({indices[i], indices[i + 1], indices[i + 2]}); };
  const auto highest = [&](uint32_t i) { return std::max({indices[i], indices[i + 1], indices[i + 2]}); };
  Group group{lowest(first_index), highest(first_index), first_index, first_index + 3};
  while (group.end_index + 2 < indices.size() && lowest(group.end_index) <= group.last_vertex) {
    group.first_vertex = std::min(group.first_vertex, lowest(group.end_index));
    group.last_vertex = std::max(group.last_vertex, highest(group.end_index));
    group.end_index += 3;
  }
  return group;
}

// In pixels, without rounding.
Rect bounds_of(const Mesh& mesh, const Group& group, float pixels_per_point) {
  Rect bounds = Rect::nothing();
  // Takes in the whole range of vertices, even one that no triangle uses.
  for (uint32_t i = group.first_vertex; i <= group.last_vertex; ++i) {
    const Vec2 pos = mesh.vertices[i].pos;
    bounds.min = {std::min(bounds.min.x, pos.x), std::min(bounds.min.y, pos.y)};
    bounds.max = {std::max(bounds.max.x, pos.x), std::max(bounds.max.y, pos.y)};
  }
  return {bounds.min * pixels_per_point, bounds.max * pixels_per_point};
}

// Rounds outwards, so that partly covered pixels count: 1.2 to 3.5 becomes 1 to 4.
PixelRect touched(const Rect& bounds) {
  return {to_int(std::floor(bounds.min.x)), to_int(std::floor(bounds.min.y)), to_int(std::ceil(bounds.max.x)),
          to_int(std::ceil(bounds.max.y))};
}

bool is_plain(const Mesh& mesh, const Group& group) {
  for (uint32_t i = group.first_vertex; i <= group.last_vertex; ++i)
    if (mesh.vertices[i].uv != Vec2{}) return false;
  return true;
}

// Four vertices in a row and two triangles, the form in which letters are recognised.
bool is_quad(const Group& group) {
  return group.last_vertex - group.first_vertex == 3 && group.end_index - group.first_index == 6;
}

// The letter must not start left of the line, must overlap it in height, and must keep the whole
// below the greatest length. For a line from 0 to 100, a letter that starts at 124 still joins,
// and one at 125 starts a new piece.
bool continues_line(const Rect& line, const Rect& letter) {
  return letter.min.x >= line.min.x && letter.min.x <= line.max.x + LARGEST_GAP && letter.min.y < line.max.y &&
         letter.max.y > line.min.y && letter.max.x - line.min.x < LONGEST_LINE;
}

// Sets the piece's look and shape. When a piece moves, all its positions are rounded differently, so some of them would
// always differ. Therefore the shape is calculated from weighted sums, rounded to steps that are much larger than the
// sum of those errors.
void take_looks(const Mesh& mesh, float scale, uint64_t source, Piece& piece) {
  constexpr double POSITION_STEPS = 8, UV_STEPS = 1024;  // steps in a pixel, and in a texture
  // The extent moves along with the piece, so offsets from its corner stay the same, but for
  // rounding, when it moves by whole pixels.
  const Vec2 corner{float(piece.extent.left), float(piece.extent.top)};
  double x = 0, y = 0, u = 0, v = 0;
  uint32_t random = 1;
  uint64_t places = 0, inks = mix(piece.index_count, source);  // two hashes, since each step waits for the one before
  for (uint32_t i = piece.first_vertex; i < piece.first_vertex + piece.vertex_count; ++i) {
    const Vertex& vertex = mesh.vertices[i];
    const Vec2 offset = vertex.pos * scale - corner;
    // Uneven weights from 1 to just below 2 keep opposite changes from cancelling out: in a plain
    // sum, one vertex going left and another going right by as much would go unnoticed. The
    // sequence starts anew with each piece, so equal pieces get equal weights.
    random = random * 1664525 + 1013904223;
    const double weight = 1 + (random >> 16) / 65536., other = 1 + (random & 0xFFFF) / 65536.;
    x += offset.x * weight;
    y += offset.y * other;
    // The exact position goes only into `places`, and thus into the look but not into the shape.
    places = mix(places, std::bit_cast<uint64_t>(vertex.pos));
    const auto uv = std::bit_cast<uint64_t>(vertex.uv);
    const auto colour = std::bit_cast<uint32_t>(vertex.colour);
    // A picture's texture coordinates are treated like positions: exact in the look, but in the
    // shape only as rounded sums.
    if (piece.ink == Ink::Picture) {
      u += vertex.uv.x * weight;
      v += vertex.uv.y * other;
      places = mix(places, uv);
      inks = mix(inks, colour);
    } else {
      inks = mix(inks, uv ^ colour);  // a letter's place in the atlas doesn't move with it
    }
  }
  piece.look = mix(places, inks);
  piece.shape = inks;
  // An offset sum of 10.3 pixels becomes 82.4 steps and is hashed as 82. The clamp keeps the
  // number within the range of int64_t.
  for (const double sum : {x * POSITION_STEPS, y * POSITION_STEPS, u * UV_STEPS, v * UV_STEPS})
    piece.shape = mix(piece.shape, uint64_t(int64_t(std::round(std::clamp(sum, -1e15, 1e15)))));
}

class Cutter {
 public:
  Cutter(FrameScale scale, std::vector<Piece>& out) : scale_(scale), out_(out) {}

  void cut(const Mesh& mesh, const Piece& common, uint64_t texture_version) {
    const float scale = scale_.pixels_per_point;
    // Indices left over after the last whole triangle are ignored: 8 count as 6.
    const auto count = uint32_t(mesh.indices.size() / 3 * 3);
    for (uint32_t i = 0; i < count;) {
      Group group = next_group(mesh, i);
      Rect bounds = bounds_of(mesh, group, scale);
      const bool plain = mesh.texture == FONT && is_plain(mesh, group);
      const bool letters = !plain && mesh.texture == FONT && is_quad(group);
      // Only quads that follow each other directly in both vertices and indices are joined, since
      // a piece is one unbroken range of each. The first that doesn't fit is cut again as the
      // start of the next piece.
      while (letters && group.end_index < count) {
        const Group letter = next_group(mesh, group.end_index);
        if (!is_quad(letter) || letter.first_vertex != group.last_vertex + 1 || is_plain(mesh, letter)) break;
        const Rect place = bounds_of(mesh, letter, scale);
        if (!continues_line(bounds, place)) break;
        bounds = bounds.united(place);
        group.last_vertex = letter.last_vertex;
        group.end_index = letter.end_index;
      }
      // Must come before the `continue` below, or a group outside the clip would be cut again
      // forever.
      i = group.end_index;

      Piece piece = common;
      piece.extent = touched(bounds);
      piece.box = piece.extent.intersect(piece.clip);
      if (piece.box.empty()) continue;
      piece.ink = plain ? Ink::Plain : mesh.texture == FONT ? Ink::Font : Ink::Picture;
      piece.first_vertex = group.first_vertex;
      piece.vertex_count = group.last_vertex - group.first_vertex + 1;
      piece.first_index = group.first_index;
      piece.index_count = group.end_index - group.first_index;
      // Smaller pieces keep their empty cores, which contain no pixel, so they never count as
      // filling a place.
      if (plain && piece.box.width() >= LEAST_CORE && piece.box.height() >= LEAST_CORE) find_cores(mesh, scale, piece);
      // Plain pieces take no part of the texture or text mode into their hashes, so a new version
      // of the atlas doesn't make them differ.
      const uint64_t source =
          plain ? 0 : mix(mix(texture_version, mesh.texture.id * 2 + mesh.texture.kind), uint64_t(piece.text_mode));
      take_looks(mesh, scale, source, piece);
      out_.push_back(piece);
    }
  }

 private:
  FrameScale scale_;
  // Belongs to the caller and must outlive the Cutter.
  std::vector<Piece>& out_;
};

}

std::vector<Piece> cut_into_pieces(std::span<const ClipPrimitive> items, FrameScale scale, TextAntialiasing chosen,
                                   const std::function<uint64_t(TextureKey)>& texture_version,
                                   std::optional<std::span<const uint32_t>> only) {
  std::vector<Piece> pieces;
  Cutter cutter(scale, pieces);
  TextAntialiasing mode = chosen;
  for (uint32_t i = 0; i < items.size(); ++i) {
    const auto& [clip, primitive] = items[i];
    if (const auto* paint = std::get_if<drawcore::shape::CustomPaint>(&primitive)) {
      // The pointer form of any_cast gives null for another type instead of throwing.
      const auto* grey = paint->callback ? std::any_cast<drawcore::GrayscaleText>(paint->callback.get()) : nullptr;
      // Switching off returns to the chosen mode, not to the one before. A callback without a
      // positive area changes nothing.
      if (grey && paint->rect.positive())
        mode = grey->on ? TextAntialiasing::Grayscale : chosen;
      else if (!grey)
        log::warn("glpainter::painter", "Warning: Unsupported render callback. Expected GrayscaleText");
      continue;
    }
    // Comes after the callbacks, since they set the mode of later meshes even if their own numbers
    // aren't in `only`. The binary search is why those numbers must rise.
    if (only && !std::ranges::binary_search(*only, i)) continue;
    const Mesh& mesh = std::get<Mesh>(primitive);
    const Piece common{.clip = clip_in_pixels(clip, scale), .texture = mesh.texture, .text_mode = mode, .item = i};
    if (!common.clip.empty()) cutter.cut(mesh, common, texture_version(mesh.texture));
  }
  return pieces;
}

}
