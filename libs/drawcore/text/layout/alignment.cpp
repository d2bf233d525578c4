/*
 * Gives the glyphs of a broken galley their final places: align_rows moves them sideways, then
 * stack_rows sets their heights. The order matters, since stack_rows builds the galley's rectangle
 * from the left and right edges that it finds in each row's rect.
 */
#include "drawcore/text/layout/alignment.h"

#include <algorithm>
#include <cmath>

#include <unicode/uchar.h>

namespace drawcore::text::text_layout {
namespace {

using toolkit::Align;

bool is_space(const PlacedGlyph& glyph) {
  return u_isUWhiteSpace(UChar32(glyph.character));
}

// The row without the spaces at its ends, unless it has nothing else.
std::span<const PlacedGlyph> visible_part(const Row& row) {
  const auto first = std::ranges::find_if_not(row.glyphs, is_space);
  // Empty rows and rows of nothing but spaces come back whole. Past this line a visible glyph
  // exists, so the loop below stops before it leaves the row.
  if (first == row.glyphs.end()) return row.glyphs;
  auto last = row.glyphs.end();
  while (is_space(*(last - 1))) --last;
  return {first, last};
}

// Lets all rows that begin at the right begin at the same x, as far to the left as the longest of them allows.
void share_right_edge(std::span<Row> paragraph, float pixels_per_point) {
  std::vector<float> edges;
  for (const Row& row : paragraph) {
    float right = 0;
    for (const PlacedGlyph& glyph : visible_part(row)) right = std::max(right, glyph.right());
    edges.push_back(right);
  }
  float width = 0;
  // Two rows that start at 0 and end at 80 and 50 give a width of 80 and shifts of 0 and 30, so
  // both end at 80. An empty row adds no width.
  for (size_t i = 0; i < paragraph.size(); ++i) {
    float left = edges[i];
    for (const PlacedGlyph& glyph : visible_part(paragraph[i])) left = std::min(left, glyph.pos.x);
    width = std::max(width, edges[i] - left);
  }
  for (size_t i = 0; i < paragraph.size(); ++i) {
    const float shift = std::round((width - edges[i]) * pixels_per_point) / pixels_per_point;
    for (PlacedGlyph& glyph : paragraph[i].glyphs) glyph.pos.x += shift;
    paragraph[i].rect.min.x = 0;
    paragraph[i].rect.max.x = width;
  }
}

// The row must have a glyph, since its ends are read with front() and back().
void align_row(Row& row, Align align, std::optional<float> justified_width, float pixels_per_point) {
  const std::span<const PlacedGlyph> visible = visible_part(row);
  const auto leading = float(visible.data() - row.glyphs.data());
  float left = visible.front().pos.x, right = visible.back().right();
  // The list keeps the text's order, so in such a row the outermost glyphs can be anywhere in it.
  if (row.right_to_left)
    for (const PlacedGlyph& glyph : visible) {
      left = std::min(left, glyph.pos.x);
      right = std::max(right, glyph.right());
    }
  const float width = right - left;
  const auto count = float(visible.size());
  const float target = justified_width && visible.size() > 1 ? *justified_width : width;
  // An align of 0, 1 or 2 puts the left edge, the middle or the right edge at x = 0: a row 80 wide
  // begins at 0, -40 or -80.
  const float target_left = -target * float(align) / 2;

  // The missing width is divided among the letters in whole pixels; the spaces get the rest.
  const auto spaces = float(std::ranges::count_if(visible, is_space));
  float per_glyph = count == 1 ? 0 : std::max(0.f, (target - width) / (count - 1)), per_space = 0;
  // If 25 pixels are missing among 11 glyphs, two of them spaces, each of the 10 gaps would get
  // 2.5. That is cut to 2, and the 5 left over give each space 2.5 more.
  if (spaces > 0 && spaces < count) {
    per_glyph = std::floor(per_glyph * pixels_per_point) / pixels_per_point;
    per_space = (target - width - per_glyph * (count - 1)) / spaces;
  }
  float shift = target_left - left - per_glyph * leading;
  for (PlacedGlyph& glyph : row.glyphs) {
    // The running shift itself stays unrounded, so that rounding errors don't add up along the
    // row.
    glyph.pos.x = std::round((glyph.pos.x + shift) * pixels_per_point) / pixels_per_point;
    shift += per_glyph + (is_space(glyph) ? per_space : 0);
  }
  row.rect.min.x = target_left;
  row.rect.max.x = target_left + target;
}

}

void align_rows(Galley& galley) {
  const TextJob& job = *galley.job;
  const bool justify = job.justify && std::isfinite(job.max_width);
  if (!justify && job.align == Align::Min) {
    // Each round takes one paragraph: `end` moves past the next row that ends with a newline, or
    // to the end of the galley.
    for (size_t begin = 0, end = 0; begin < galley.rows.size(); begin = end) {
      while (end < galley.rows.size() && !galley.rows[end++].ends_with_newline) {
      }
      if (galley.rows[begin].begins_at_right && end - begin > 1)
        share_right_edge(std::span(galley.rows).subspan(begin, end - begin), galley.pixels_per_point);
    }
    return;
  }
  for (Row& row : galley.rows) {
    // The last row of a paragraph keeps its natural width.
    const bool stretch = justify && !row.ends_with_newline && &row != &galley.rows.back();
    if (!row.glyphs.empty())
      align_row(row, job.align, stretch ? std::optional(job.max_width) : std::nullopt, galley.pixels_per_point);
  }
}

void stack_rows(Galley& galley) {
  const TextJob& job = *galley.job;
  const float ppp = galley.pixels_per_point;
  const auto round_px = [ppp](float points) { return std::round(points * ppp) / ppp; };
  float y = 0, left = 0, right = 0;
  for (Row& row : galley.rows) {
    float height = std::max(&row == &galley.rows.front() ? job.first_row_min_height : 0.f, row.rect.height());
    for (const PlacedGlyph& glyph : row.glyphs) height = std::max(height, glyph.line_height);
    height = round_px(height);
    for (PlacedGlyph& glyph : row.glyphs) {
      // An align of 0, 1 or 2 means top, middle or bottom: a glyph with a line height of 20 in a
      // row of 30 moves down by 0, 5 or 10.
      const float place = float(job.sections[glyph.section].format.align) / 2 * (height - glyph.line_height);
      glyph.pos.y = round_px(y + glyph.face_ascent + place + 0.5f * (glyph.stack_height - glyph.face_height));
    }
    row.rect.min.y = y;
    row.rect.max.y = y + height;
    left = std::min(left, row.rect.min.x);
    right = std::max(right, row.rect.max.x);
    y = round_px(y + height);
  }
  // Both edges started at 0, so the rectangle includes x = 0 even if no row reaches it.
  galley.rect = {{left, 0}, {right, y}};
  if (!job.round) return;
  galley.rect = {{std::round(left), 0}, {std::round(right), std::round(y)}};
  // The rounded width is never larger than max_width, unless a row couldn't be broken.
  if (right - left <= job.max_width + 1)
    galley.rect.max.x = std::floor(std::min(galley.rect.max.x, galley.rect.min.x + job.max_width));
}

}
