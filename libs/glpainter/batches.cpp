/*
 * Turns pieces of tessellated meshes into the vertices, indices and draw calls that repaint a set
 * of places. For each place, build_draw_list looks for the topmost piece that hides all below it,
 * and hands what is left to a Builder from back to front. The builder copies vertices straight
 * into the shared list but collects indices per batch, so that a piece can still join an earlier
 * batch. finish() writes these indices out batch by batch and has to run before the next place
 * begins.
 */
#include "glpainter/batches.h"

#include <algorithm>
#include <span>
#include <utility>

namespace glpainter {
namespace {

using drawcore::ClipPrimitive, drawcore::Mesh;

constexpr int64_t SMALL = 8 * 1024;  // so few pixels are cheaper in the letters' program than a change of programs
// batch_for looks back at no more batches than this, which bounds the work for each piece. A
// smaller number costs draw calls, not correctness.
constexpr size_t FURTHEST_BACK = 48;

struct OpenBatch {
  Batch batch;
  PixelRect extent;   // of everything in it, without clipping
  PixelRect painted;  // the visible part of it
  std::vector<uint32_t> indices;
  bool cut = false;  // something in it needs exactly this scissor
};

class Builder {
 public:
  Builder(std::span<const ClipPrimitive> items, const DrawOptions& options, DrawList& out)
      : items_(items), options_(options), out_(out) {}

  void add_background(const PixelRect& place, drawcore::Colour colour) {
    const toolkit::Vec2 min{float(place.left), float(place.top)}, max{float(place.right), float(place.bottom)};
    Mesh mesh;
    mesh.add_textured_rect({min / options_.pixels_per_point, max / options_.pixels_per_point}, {}, colour);
    const Piece piece{.extent = place, .clip = place};
    OpenBatch& batch = batch_for(piece, place, place);
    // finish() has emptied the list of open batches before each place, so this batch is new and
    // assigning loses nothing.
    batch.extent = batch.painted = place;
    append(mesh, {.vertex_count = 4, .index_count = 6}, batch.indices);
  }

  void add(const Piece& piece, const PixelRect& place) {
    const PixelRect allowed = piece.clip.intersect(place);
    const PixelRect shown = piece.extent.intersect(allowed);
    OpenBatch& batch = batch_for(piece, allowed, shown);
    batch.extent = batch.extent.united(piece.extent);
    batch.painted = batch.painted.united(shown);
    batch.cut |= !allowed.contains(piece.extent);
    append(std::get<Mesh>(items_[piece.item].primitive), piece, batch.indices);
  }

  void finish() {
    for (OpenBatch& open : open_) {
      open.batch.first_index = uint32_t(out_.indices.size());
      open.batch.index_count = uint32_t(open.indices.size());
      out_.indices.insert(out_.indices.end(), open.indices.begin(), open.indices.end());
      out_.batches.push_back(open.batch);
    }
    open_.clear();
  }

 private:
  // Not symmetric: a small plain piece may join a font batch, but letters never join a plain one.
  // A plain piece of 100 by 80 pixels (8000) joins, one of 100 by 90 (9000) doesn't.
  static bool same_ink(const Batch& batch, const Piece& piece, const PixelRect& shown) {
    if (batch.ink == Ink::Font && piece.ink == Ink::Plain) return shown.area() <= SMALL;
    return batch.ink == piece.ink && batch.texture == piece.texture &&
           (piece.ink != Ink::Font || batch.text_mode == piece.text_mode);
  }

  // Finds a scissor for the batch that clips both the new piece and the old ones correctly. False: there is none.
  static bool take_scissor(OpenBatch& open, const Piece& piece, const PixelRect& allowed, const PixelRect& shown) {
    if (piece.extent.intersect(open.batch.scissor) == shown) return true;
    // Another scissor may replace the old one only if it clips nothing that is already in the
    // batch. Say the scissor spans 0 to 100 and the old pieces 10 to 50: a new piece at 90 to 120,
    // allowed from 0 to 200, widens the scissor to 0 to 200.
    if (open.cut || !allowed.contains(open.extent)) return false;
    open.batch.scissor = allowed;
    return true;
  }

  OpenBatch& batch_for(const Piece& piece, const PixelRect& allowed, const PixelRect& shown) {
    for (size_t back = 0; back < std::min(open_.size(), FURTHEST_BACK); ++back) {
      OpenBatch& open = open_[open_.size() - 1 - back];
      if (same_ink(open.batch, piece, shown) && take_scissor(open, piece, allowed, shown)) return open;
      // The piece has to be painted over this batch, so it can't join an older one.
      if (open.painted.touches(shown)) break;
    }
    open_.push_back({{piece.ink, piece.texture, piece.text_mode, allowed}, {}, {}, {}, false});
    return open_.back();
  }

  void append(const Mesh& mesh, const Piece& piece, std::vector<uint32_t>& indices) {
    // Has to be taken before the vertices are added. Unsigned wrap-around handles a negative
    // shift: with 10 vertices in the list and first_vertex 50, index 52 becomes 12.
    const uint32_t shift = uint32_t(out_.vertices.size()) - piece.first_vertex;
    const auto vertices = mesh.vertices.begin() + piece.first_vertex;
    out_.vertices.insert(out_.vertices.end(), vertices, vertices + piece.vertex_count);
    const auto own = mesh.indices.begin() + piece.first_index;
    const auto added = indices.insert(indices.end(), own, own + piece.index_count);
    for (uint32_t& index : std::span(added, indices.end())) index += shift;
  }

  std::span<const ClipPrimitive> items_;
  const DrawOptions& options_;
  DrawList& out_;
  std::vector<OpenBatch> open_;
};

// Reserves memory for the lists. Growing step by step would copy them several times in each frame, into memory that the
// system has to clear first.
void make_room(DrawList& list, std::span<const Piece> pieces, std::span<const PixelRect> places) {
  size_t vertices = 4 * places.size(), indices = 6 * places.size();  // of the backgrounds
  for (const PixelRect& place : places)
    for (const Piece& piece : pieces) {
      if (!piece.shows_in(place)) continue;
      vertices += piece.vertex_count;
      indices += piece.index_count;
    }
  list.vertices.reserve(vertices);
  list.indices.reserve(indices);
}

}

DrawList build_draw_list(std::span<const ClipPrimitive> items, std::span<const Piece> pieces,
                         std::span<const PixelRect> places, const DrawOptions& options) {
  DrawList list;
  make_room(list, pieces, places);
  Builder builder(items, options, list);
  for (const PixelRect& place : places) {
    // Skips everything below a piece that fills the whole place.
    size_t first = pieces.size();
    while (first > 0 && !pieces[first - 1].hides(place)) --first;
    // Here `first` is one past the topmost piece that hides the place, or 0. If the third of five
    // pieces hides it, `first` is 3 and pieces[2] gives the colour.
    const auto ground = first > 0 ? pieces[first - 1].core_colour : options.background;
    if (ground && options.lists_grounds)
      list.grounds.push_back({place, *ground});
    else if (first > 0)
      builder.add(pieces[first - 1], place);
    else if (ground)
      builder.add_background(place, *ground);
    for (const Piece& piece : pieces.subspan(first))
      if (piece.shows_in(place)) builder.add(piece, place);
    builder.finish();
  }
  return list;
}

}
