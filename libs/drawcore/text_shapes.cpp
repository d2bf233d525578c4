/*
 * Turns laid out text into coloured triangles at its place on the screen, and finds the pictures
 * for its emoji. tessellate_text passes each row through a TextPlacer, either with the mesh it
 * already has or with one made for the visible part. Emoji take a second path: collect_emoji_quads
 * finds their blank glyphs, and append_emoji_quads turns the result into primitives. Both paths
 * take their origin from origin_of, so pictures and letters stay aligned.
 */
#include "drawcore/text_shapes.h"

#include <algorithm>
#include <cmath>
#include <string>

#include "base/log.h"
#include "base/text/utf8.h"
#include "drawcore/paths.h"
#include "drawcore/text/emoji_cluster.h"
#include "drawcore/text/galley.h"
#include "drawcore/text/layout/row_mesh.h"

namespace drawcore::tessellator {
namespace {

using text::Galley;
using text::PlacedGlyph;
using text::Row;
using text::RowVisuals;
using toolkit::Rect;
using toolkit::Vec2;

// With 2 pixels per point, 10.3 points are 20.6 pixels, which round to 21 and give 10.5 points.
float to_pixel(float points, float pixels_per_point) {
  return std::round(points * pixels_per_point) / pixels_per_point;
}

// The centre of a line one pixel wide belongs here, so that the line fills one row of pixels and
// doesn't blur over two. With 1 pixel per point, 10.3 becomes 10.5.
float to_pixel_middle(float points, float pixels_per_point) {
  return (std::round(points * pixels_per_point - 0.5f) + 0.5f) / pixels_per_point;
}

Vec2 origin_of(const shape::TextSpec& text, const TextTarget& target) {
  if (!target.snap_text) return text.pos;
  return {to_pixel(text.pos.x, target.pixels_per_point), to_pixel(text.pos.y, target.pixels_per_point)};
}

bool is_drawn(const shape::TextSpec& text) {
  return text.galley && !text.galley->job->sections.empty() && text.opacity > 0;
}

struct Rotation {
  float sine = 0, cosine = 1;

  explicit Rotation(float angle) : sine(std::sin(angle)), cosine(std::cos(angle)) {}
  Vec2 operator()(Vec2 p) const { return {cosine * p.x - sine * p.y, sine * p.x + cosine * p.y}; }
  // The upright box around the four turned corners. It can be larger than the turned rectangle,
  // which is good enough for culling.
  Rect operator()(const Rect& r) const {
    Rect box = Rect::nothing();
    for (const Vec2 corner : {r.min, Vec2{r.max.x, r.min.y}, r.max, Vec2{r.min.x, r.max.y}})
      box = box.united({(*this)(corner), (*this)(corner)});
    return box;
  }
};

// Keeps references to the text and the target, so both must outlive it.
class TextPlacer {
 public:
  TextPlacer(const shape::TextSpec& text, const TextTarget& target)
      : text_(text),
        target_(target),
        origin_(origin_of(text, target)),
        rotation_(text.angle),
        texel_{1 / float(target.font_texture[0]), 1 / float(target.font_texture[1])} {}

  void add_row(const RowVisuals& row, Mesh& out) const {
    if (row.mesh.empty()) return;
    // Turns about the galley's own origin first and moves afterwards, in the same order as place,
    // so that the box fits the vertices.
    const Rect box = (text_.angle == 0 ? row.mesh_bounds : rotation_(row.mesh_bounds)).moved(origin_);
    if (target_.coarse_culling && !target_.clip.intersects(box)) return;
    // The start is taken before the append, since out may already hold other shapes. The appended
    // vertices are then overwritten with placed ones, and the indices stay as append_ref made
    // them.
    const auto first = uint32_t(out.vertices.size());
    out.append_ref(row.mesh);
    for (size_t i = 0; i < row.mesh.vertices.size(); ++i) {
      const bool is_letter = i >= row.glyph_vertices_begin && i < row.glyph_vertices_end;
      out.vertices[first + i] = place(row.mesh.vertices[i], is_letter);
    }
    if (text_.underline.width > 0 && text_.underline.colour != Colour{}) underline(box, out);
  }

  // For a galley without meshes: makes the part of the row that the clip shows.
  RowVisuals visible_part(const Row& row) const {
    // Undoes the placing in reverse order, first the move and then the turn, to get the clip in
    // the galley's coordinates.
    Rect seen = target_.clip.moved(-origin_);
    if (text_.angle != 0) seen = Rotation(-text_.angle)(seen);
    // The row is grown by its own height on each side, because letters can reach out of it.
    if (target_.coarse_culling && !seen.intersects(row.rect.grown(row.rect.height()))) return {};
    return text::text_layout::make_row_visuals(*text_.galley->job, row, text_.galley->pixels_per_point, seen.min.x,
                                               seen.max.x);
  }

 private:
  Vertex place(Vertex vertex, bool is_letter) const {
    // An override colours the letters alone, so backgrounds and lines keep the colours of the job.
    // Without an override, the placeholder colour becomes the fallback for every kind of vertex.
    if (text_.override_colour) {
      if (is_letter) vertex.colour = *text_.override_colour;
    } else if (vertex.colour == PLACEHOLDER_COLOUR) {
      vertex.colour = text_.fallback;
    }
    if (text_.opacity < 1) vertex.colour = vertex.colour.scaled(text_.opacity);
    vertex.pos = (text_.angle == 0 ? vertex.pos : rotation_(vertex.pos)) + origin_;
    // Brings texels into the range from 0 to 1: in a texture 100 texels wide, texel 50 becomes
    // 0.5.
    vertex.uv = vertex.uv * texel_;
    return vertex;
  }

  void underline(const Rect& box, Mesh& out) const {
    const auto middle = [this](float points) { return to_pixel_middle(points, target_.pixels_per_point); };
    PointPath path;
    path.add_segment({middle(box.min.x), middle(box.max.y)}, {middle(box.max.x), middle(box.max.y)});
    stroke_path_points(0, path, false, {text_.underline.width, text_.underline.colour, StrokePlacement::Centred}, out);
  }

  const shape::TextSpec& text_;
  const TextTarget& target_;
  const Vec2 origin_;
  const Rotation rotation_;
  const Vec2 texel_;
};

// Walks the rows of one text and reuses its two buffers from row to row and from emoji to emoji.
class EmojiFinder {
 public:
  EmojiFinder(const shape::TextSpec& text, const TextTarget& target)
      : text_(text), target_(target), origin_(origin_of(text, target)) {}

  void find_in(const Row& row, std::vector<EmojiQuad>& quads) {
    constexpr char32_t FIRST_EMOJI = 0x203C;  // keycaps hold one such character, too
    constexpr float MARGIN = 8;
    const Rect box = row.rect.moved(origin_);
    if (target_.coarse_culling && !target_.clip.intersects(box.grown(MARGIN))) return;
    const auto glyphs =
        text::text_layout::glyphs_between(row, target_.clip.min.x - origin_.x, target_.clip.max.x - origin_.x);
    // Most rows hold no emoji, so this spares them the copying of characters and the search for
    // clusters.
    if (std::ranges::none_of(glyphs, [](const PlacedGlyph& glyph) { return glyph.character >= FIRST_EMOJI; })) return;
    characters_.clear();
    for (const PlacedGlyph& glyph : glyphs) characters_.push_back(glyph.character);
    for (size_t i = 0; i < glyphs.size();) {
      const PlacedGlyph& glyph = glyphs[i];
      // The layout leaves an emoji as a wide glyph without an image. A character that has an image
      // is a letter and is passed over, even if a cluster could begin with it.
      const bool is_blank = glyph.image.min == glyph.image.max && glyph.advance > 4;
      const auto length = is_blank ? text::emoji_cluster_len(characters_, i) : std::nullopt;
      if (length) add(glyph, std::span(characters_).subspan(i, *length), box.center().y, quads);
      // Skips the whole cluster, so that a skin tone or a joined part isn't taken for an emoji of
      // its own.
      i += length.value_or(1);
    }
  }

 private:
  void add(const PlacedGlyph& glyph, std::span<const char32_t> cluster, float middle, std::vector<EmojiQuad>& quads) {
    // Leaves one point free on both sides: an advance of 25 gives a picture of 23 points that
    // begins 1 point further right. It is centred on the row's height.
    const float ppp = target_.pixels_per_point, size = glyph.advance - 2;
    const Vec2 at{to_pixel(glyph.pos.x + origin_.x + 1, ppp), to_pixel(middle - size / 2, ppp)};
    const Rect rect = Rect::from_size(at, {size, size});
    const float alpha = float(alpha_of(glyph)) * std::min(text_.opacity, 1.f);
    // The exact test for this one picture; the test in find_in was for the row with a margin.
    if (!target_.clip.intersects(rect) || alpha <= 0) return;
    utf8_.clear();
    for (const char32_t c : cluster) ::text::append_utf8(utf8_, c);
    if (const auto texture = emoji_images()->texture_for(utf8_)) {
      // Four equal channels fade the picture without tinting it. An alpha of 255 at half opacity
      // is 127.5 and becomes 128.
      const auto grey = uint8_t(alpha + 0.5f);
      quads.push_back({*texture, rect, {grey, grey, grey, grey}});
    }
  }

  // Follows the same order of choice as TextPlacer::place, so that a picture fades like the
  // letters beside it.
  uint8_t alpha_of(const PlacedGlyph& glyph) const {
    if (text_.override_colour) return text_.override_colour->a;
    const Colour colour = text_.galley->job->sections[glyph.section].format.colour;
    return colour == PLACEHOLDER_COLOUR ? text_.fallback.a : colour.a;
  }

  const shape::TextSpec& text_;
  const TextTarget& target_;
  const Vec2 origin_;
  std::vector<char32_t> characters_;
  std::string utf8_;
};

}

void tessellate_text(const shape::TextSpec& text, const TextTarget& target, Mesh& out) {
  if (!is_drawn(text)) return;
  const Galley& galley = *text.galley;
  // A different scale is reported, but the text is still painted with the galley as it is.
  if (galley.pixels_per_point != target.pixels_per_point)
    log::warn("drawcore::tessellator",
              "drawcore: WARNING: pixels_per_point (dpi scale) have changed between text layout and tessellation. You "
              "must recreate your text shapes if pixels_per_point changes.");
  const TextPlacer placer(text, target);
  for (const Row& row : galley.rows) {
    if (galley.meshed)
      placer.add_row(row, out);
    else
      placer.add_row(placer.visible_part(row), out);
  }
}

std::vector<EmojiQuad> collect_emoji_quads(const shape::TextSpec& text, const TextTarget& target) {
  std::vector<EmojiQuad> quads;
  // Turned text gets no pictures, as the quads are upright rectangles.
  if (!emoji_images() || !is_drawn(text) || text.angle != 0) return quads;
  EmojiFinder finder(text, target);
  for (const Row& row : text.galley->rows) finder.find_in(row, quads);
  return quads;
}

void append_emoji_quads(std::span<const EmojiQuad> quads, const Rect& clip, std::vector<ClipPrimitive>& out) {
  for (const EmojiQuad& quad : quads) {
    // Neighbouring quads with one clip and one texture share a mesh, and the first may join a mesh
    // already in out. The order of painting is kept, so textures A, B, A need three meshes. The
    // pointer isn't used after push_back, which can move the elements.
    const Mesh* last = out.empty() ? nullptr : std::get_if<Mesh>(&out.back().primitive);
    if (!last || out.back().clip != clip || last->texture != quad.texture)
      out.push_back({clip, Mesh{.texture = quad.texture}});
    std::get<Mesh>(out.back().primitive).add_textured_rect(quad.rect, {{0, 0}, {1, 1}}, quad.colour);
  }
}

}
