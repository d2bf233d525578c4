/*
 * Turns the placed glyphs of a galley into triangles. make_meshes does it for all rows at once,
 * make_row_visuals for the part of one row between two x positions; both end in make_visuals,
 * which lets a RowPainter add to one mesh. The order of its calls is the order of painting:
 * backgrounds, then letters, then underlines and strikes on top. Backgrounds and lines join
 * neighbouring glyphs and so need them from left to right.
 */
#include "drawcore/text/layout/row_mesh.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <optional>

#include "drawcore/paths.h"

namespace drawcore::text::text_layout {
namespace {

using toolkit::Rect;
using toolkit::Vec2;

bool is_visible(const LineStyle& line) {
  return line != LineStyle{};
}

// Found once from the sections, so that a job without decorations skips the sorting and the extra
// passes over the glyphs.
struct Decorations {
  bool background = false, underline = false, strike = false;

  explicit Decorations(const TextJob& job) {
    for (const auto& section : job.sections) {
      background |= section.format.background != Colour{};
      underline |= is_visible(section.format.underline);
      strike |= is_visible(section.format.strike);
    }
  }
  bool any() const { return background || underline || strike; }
};

// Holds a reference to the job and a view of the glyphs, so both must outlive it.
class RowPainter {
 public:
  RowPainter(const TextJob& job, std::span<const PlacedGlyph> glyphs, float pixels_per_point)
      : job_(job), glyphs_(glyphs), ppp_(pixels_per_point) {}

  // Neighbours with the same background share a rectangle.
  void add_backgrounds() {
    struct Run {
      Colour colour;
      Rect rect;
    };
    std::optional<Run> run;
    const auto close = [&] {
      // Grown by a point on each side: glyphs from x = 10 to 24 get a rectangle from 9 to 25.
      // Where two colours meet, the later one covers the edge of the earlier.
      if (run) mesh_.add_textured_rect(run->rect.grown(1), {}, run->colour);
      run.reset();
    };
    for (const PlacedGlyph& glyph : glyphs_) {
      const Colour colour = format(glyph).background;
      const Rect box = logical_rect(glyph);
      if (run && (run->colour != colour || run->rect.min.y != box.min.y || run->rect.max.y != box.max.y)) close();
      // A glyph without a background has already closed the run, as its colour differs, and must
      // not begin a new one.
      if (colour == Colour{}) continue;
      if (!run) run = {colour, box};
      run->rect.max.x = box.max.x;
    }
    close();
  }

  void add_letters(float left, float right) {
    for (const PlacedGlyph& glyph : glyphs_) {
      const GlyphImage& image = glyph.image;
      // Glyphs without a picture, such as a space, have an empty range in the atlas.
      if (image.min[0] == image.max[0]) continue;
      // Letters begin on whole pixels. At 1.5 pixels per point, x = 10.2 is pixel 15.3, which
      // becomes 15 and so x = 10.
      const Vec2 min{round_px(glyph.pos.x + image.offset.x), round_px(glyph.pos.y + image.offset.y)};
      const Rect rect = Rect::from_size(min, image.size);
      if (rect.max.x < left || rect.min.x > right) continue;
      // The mesh carries the flag in the sign of the atlas rows: rows 40 to 52 of a plain glyph
      // are written as -40 to -52.
      const float sign = glyph.plain ? -1 : 1;
      const Rect texels{{float(image.min[0]), sign * float(image.min[1])},
                        {float(image.max[0]), sign * float(image.max[1])}};
      const SectionFormat& look = format(glyph);
      mesh_.add_textured_rect(rect, texels, look.colour);
      if (!look.italics) continue;
      const float slant = 0.25f * rect.height();
      // The rectangle just added is the last four vertices. Only its top two move, by a quarter of
      // the height: 4 points to the right for a picture 16 high.
      for (Vertex& vertex : std::span(mesh_.vertices).last(4))
        if (vertex.pos.y == rect.min.y) vertex.pos.x += slant;
    }
  }

  // `line_of`: underline or strike. `height_of` returns the line's y for a glyph.
  void add_lines(LineStyle SectionFormat::* line_of, auto height_of) {
    LineStyle line;
    Vec2 start;
    float end = 0;
    const auto close = [&] {
      if (is_visible(line)) stroke(start, {end, start.y}, line);
    };
    for (const PlacedGlyph& glyph : glyphs_) {
      const LineStyle& own = format(glyph).*line_of;
      const float y = height_of(glyph);
      // The default style is invisible, so the first call of close draws nothing, and glyphs
      // without a line end the one before them.
      if (own != line || y != start.y) {
        close();
        line = own;
        start = {glyph.pos.x, y};
      }
      end = glyph.pos.x + glyph.advance;
    }
    close();
  }

  // In the middle of a pixel row, just below the baseline.
  float underline_height(const PlacedGlyph& glyph) const {
    const float half_pixel = 0.5f / ppp_;
    // With one pixel per point, a baseline at 20 and a stack height of 19, the offset is 1.33:
    // 20.83 rounds to 21, and the line is centred at 21.5. Small letters get an offset of at least
    // one point.
    return round_px(glyph.pos.y + std::max(0.07f * glyph.stack_height, 1.f) - half_pixel) + half_pixel;
  }
  static float strike_height(const PlacedGlyph& glyph) {
    return glyph.pos.y - glyph.stack_ascent + glyph.line_height / 2;
  }

  Mesh& mesh() { return mesh_; }

 private:
  const SectionFormat& format(const PlacedGlyph& glyph) const { return job_.sections[glyph.section].format; }
  float round_px(float points) const { return std::round(points * ppp_) / ppp_; }

  static Rect logical_rect(const PlacedGlyph& glyph) {
    return Rect::from_size({glyph.pos.x, glyph.pos.y - glyph.stack_ascent}, {glyph.advance, glyph.line_height});
  }

  void stroke(Vec2 a, Vec2 b, const LineStyle& line) {
    tessellator::PointPath path;
    path.add_segment(a, b);
    tessellator::stroke_path_points(1 / ppp_, path, false, {line.width, line.colour, StrokePlacement::Centred}, mesh_);
  }

  const TextJob& job_;
  std::span<const PlacedGlyph> glyphs_;
  const float ppp_;
  Mesh mesh_;
};

RowVisuals make_visuals(const TextJob& job, const Decorations& decorations, std::span<const PlacedGlyph> glyphs,
                        bool right_to_left, float ppp, float left, float right) {
  // Backgrounds and lines are drawn from left to right on the screen, not in reading order.
  std::vector<PlacedGlyph> sorted;
  if (right_to_left && decorations.any()) {
    sorted.assign(glyphs.begin(), glyphs.end());
    // At the same x the narrower glyph comes first. With a letter at 10 that is 8 wide and a mark
    // of no width at 10, the run ends at 18; in the other order the mark would pull the end back
    // to 10.
    std::ranges::sort(sorted, {}, [](const PlacedGlyph& glyph) { return std::pair(glyph.pos.x, glyph.advance); });
    glyphs = sorted;
  }
  RowPainter painter(job, glyphs, ppp);
  // Four vertices and six indices for each letter; decorations come on top of that.
  painter.mesh().vertices.reserve(glyphs.size() * 4);
  painter.mesh().indices.reserve(glyphs.size() * 6);
  RowVisuals visuals;
  if (decorations.background) painter.add_backgrounds();
  visuals.glyph_vertices_begin = painter.mesh().vertices.size();
  painter.add_letters(left, right);
  visuals.glyph_vertices_end = painter.mesh().vertices.size();
  if (decorations.underline)
    painter.add_lines(&SectionFormat::underline,
                      [&](const PlacedGlyph& glyph) { return painter.underline_height(glyph); });
  if (decorations.strike) painter.add_lines(&SectionFormat::strike, RowPainter::strike_height);
  // Taken from the finished vertices, so that grown backgrounds and slanted letters count. It has
  // to happen before the mesh is moved out.
  for (const Vertex& vertex : painter.mesh().vertices)
    visuals.mesh_bounds = visuals.mesh_bounds.united({vertex.pos, vertex.pos});
  visuals.mesh = std::move(painter.mesh());
  return visuals;
}

}

void make_meshes(Galley& galley) {
  constexpr float EVERYWHERE = std::numeric_limits<float>::infinity();
  const Decorations decorations(*galley.job);
  galley.mesh_bounds = Rect::nothing();
  for (Row& row : galley.rows) {
    // Assigns only the RowVisuals part of the row; its glyphs, which are being read here, stay as
    // they are.
    static_cast<RowVisuals&>(row) = make_visuals(*galley.job, decorations, row.glyphs, row.right_to_left,
                                                 galley.pixels_per_point, -EVERYWHERE, EVERYWHERE);
    galley.mesh_bounds = galley.mesh_bounds.united(row.mesh_bounds);
    // The counts are added to and not reset here, unlike mesh_bounds.
    galley.vertex_count += row.mesh.vertices.size();
    galley.index_count += row.mesh.indices.size();
  }
}

std::span<const PlacedGlyph> glyphs_between(const Row& row, float left, float right) {
  // The search below needs glyphs sorted by x, which a row with right-to-left text doesn't
  // promise. Such a row is returned whole, and add_letters leaves out what is outside.
  if (row.right_to_left || row.glyphs.empty()) return row.glyphs;
  const auto place = [](const PlacedGlyph& glyph) { return glyph.pos.x; };
  // A glyph that begins outside may reach into view. For a row 20 high and a view from 100 to 300,
  // glyphs that begin between 60 and 340 are kept.
  const float margin = 2 * row.rect.height();
  return {std::ranges::lower_bound(row.glyphs, left - margin, {}, place),
          std::ranges::upper_bound(row.glyphs, right + margin, {}, place)};
}

RowVisuals make_row_visuals(const TextJob& job, const Row& row, float pixels_per_point, float left, float right) {
  return make_visuals(job, Decorations(job), glyphs_between(row, left, right), row.right_to_left, pixels_per_point,
                      left, right);
}

}
