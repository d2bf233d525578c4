/*
 * Draws outlines with FreeType into coverage images and puts several such images together. Glyphs
 * are loaded into the face's slot, hinted for plain letters or scaled and moved for composed
 * pictures, and then go, like polygons, through one rasterize(). That function changes the
 * outline, so each call loads its glyph afresh. Outlines count y upwards and images downwards,
 * hence the changes of sign.
 */
#include "drawcore/text/font/hinted.h"

#include <algorithm>
#include <cmath>

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_OUTLINE_H
#include FT_TRUETYPE_TABLES_H

namespace drawcore::text::hinted {
namespace {

constexpr int COLUMNS_PER_PIXEL = 3;
// In cells, so a picture can be 1365 pixels wide and 4096 high. It is checked before memory is
// taken.
constexpr FT_Pos LARGEST_SIDE = 4096;

// The outline is in 64ths of a pixel, upwards. It is changed, so it can't be used again.
CoverageImage rasterize(FT_Face face, FT_Outline& outline) {
  if (outline.n_points == 0) return {};
  // Matrix entries are 16.16 fixed point. Widening after hinting leaves the hinted heights as they
  // are.
  const FT_Matrix widen{COLUMNS_PER_PIXEL << 16, 0, 0, 1 << 16};
  FT_Outline_Transform(&outline, &widen);
  FT_BBox box;
  FT_Outline_Get_CBox(&outline, &box);
  // Rounds outwards to whole cells: xMin = -10 and xMax = 130 give left = -1 and width = 3 + 1 =
  // 4.
  const FT_Pos left = box.xMin >> 6, bottom = box.yMin >> 6;
  const FT_Pos width = ((box.xMax + 63) >> 6) - left, height = ((box.yMax + 63) >> 6) - bottom;
  if (width < 1 || width > LARGEST_SIDE || height < 1 || height > LARGEST_SIDE) return {};

  // A letter from row -2 to 7 has bottom = -2 and height = 9, so its top is -7 in the downward
  // count.
  CoverageImage image{std::vector<uint8_t>(size_t(width * height)), int32_t(left), int32_t(-bottom - height),
                      int32_t(width), int32_t(height)};
  FT_Bitmap bitmap{};
  bitmap.rows = unsigned(height);
  bitmap.width = unsigned(width);
  bitmap.pitch = int(width);
  bitmap.buffer = image.cells.data();
  bitmap.num_grays = 256;
  bitmap.pixel_mode = FT_PIXEL_MODE_GRAY;
  // FreeType draws into the bitmap from the origin, so the box's lower left corner is moved there.
  FT_Outline_Translate(&outline, -left * 64, -bottom * 64);
  if (FT_Outline_Get_Bitmap(face->glyph->library, &outline, &bitmap) != 0) return {};
  return image;
}

bool load_outline(FT_Face face, uint32_t glyph_id, FT_Int32 flags) {
  return FT_Load_Glyph(face, glyph_id, flags | FT_LOAD_NO_BITMAP) == 0 &&
         face->glyph->format == FT_GLYPH_FORMAT_OUTLINE;
}

// Fits only the heights to the pixel rows, so letters get sharp edges and keep their widths. Fonts with hinting
// instructions, and those of East Asia, use their own; for all others the automatic hinter does it.
FT_Int32 hinting(FT_Face face) {
  FT_ULong length = 0;
  if (FT_Load_Sfnt_Table(face, FT_MAKE_TAG('f', 'p', 'g', 'm'), 0, nullptr, &length) == 0) return FT_LOAD_TARGET_NORMAL;
  return FT_LOAD_TARGET_LIGHT | (FT_IS_CID_KEYED(face) ? 0 : FT_LOAD_FORCE_AUTOHINT);
}

// The automatic hinter closes the gap between a small letter and its dot or accent. One row of pixels stays clear
// there: accents move away by whole rows, and the stem of "!" ends earlier.
void clear_gaps(FT_Outline& outline) {
  struct Part {
    FT_Pos bottom, top;  // as hinted
    FT_Pos new_bottom = bottom, new_top = top;
  };
  std::vector<Part> parts;
  const std::span points(outline.points, size_t(outline.n_points));
  size_t begin = 0;
  for (const auto end : std::span(outline.contours, size_t(outline.n_contours))) {
    const auto [low, high] = std::ranges::minmax(points.subspan(begin, size_t(end) + 1 - begin), {}, &FT_Vector::y);
    begin = size_t(end) + 1;
    Part whole{low.y, high.y};
    // Joins parts whose heights touch, such as a letter and its counter. The kept parts don't
    // touch each other, so growing by one can't reach another that was passed: one pass is enough.
    std::erase_if(parts, [&](const Part& part) {
      if (part.bottom > whole.top || whole.bottom > part.top) return false;
      whole = {std::min(whole.bottom, part.bottom), std::max(whole.top, part.top)};
      return true;
    });
    parts.push_back(whole);
  }
  std::ranges::sort(parts, {}, &Part::bottom);

  constexpr FT_Pos ROW = 64, HARDLY_SEEN = 16;
  // Nearest whole number of rows, at least one: 100 gives 128, and 20 gives 64.
  const auto rows_of = [=](const Part& part) { return std::max((part.top - part.bottom + ROW / 2) & -ROW, ROW); };
  for (size_t i = 1; i < parts.size(); ++i) {
    Part &lower = parts[i - 1], &upper = parts[i];
    // A quarter row of overhang is ignored: a top of 458 counts as 448, and the next part should
    // start at 512. new_top carries an earlier shift on to the parts above.
    const FT_Pos above_gap = ((lower.new_top - HARDLY_SEEN + ROW - 1) & -ROW) + ROW;
    if (upper.bottom + HARDLY_SEEN > above_gap) continue;
    // A part wholly below the baseline moves down, so the letter above stays in its place.
    if (lower.top <= 0) {
      lower.new_top = ((upper.bottom + HARDLY_SEEN) & -ROW) - ROW;
      lower.new_bottom = lower.new_top - rows_of(lower);
    } else {
      lower.new_top = above_gap - ROW;
      upper.new_bottom = above_gap;
      // A dot from 470 to 570 over a stem up to 448 moves to 512-640. A part with as many rows as
      // the lower or more, like the stem of "!", keeps its top and gets shorter.
      if (rows_of(upper) < rows_of(lower)) upper.new_top = above_gap + rows_of(upper);
    }
  }
  for (FT_Vector& point : points) {
    const Part& part = *std::ranges::find_if(parts, [&](const Part& p) { return point.y <= p.top; });
    // Stretches linearly; a flat part is left alone, since its height would be the divisor.
    if (part.top > part.bottom)
      point.y = part.new_bottom + (point.y - part.bottom) * (part.new_top - part.new_bottom) / (part.top - part.bottom);
  }
}

void blend(CoverageImage& whole, const Layer& layer) {
  const CoverageImage& part = layer.image;
  const int32_t left = std::max(part.left, whole.left), right = std::min(part.right(), whole.right());
  const int32_t top = std::max(part.top, whole.top), bottom = std::min(part.bottom(), whole.bottom());
  for (int32_t y = top; y < bottom; ++y)
    for (int32_t x = left; x < right; ++x) {
      uint8_t& cell = whole.cells[size_t(y - whole.top) * size_t(whole.width) + size_t(x - whole.left)];
      const int free = 255 - part.cells[size_t(y - part.top) * size_t(part.width) + size_t(x - part.left)];
      // With cell = 200 and part = 128, a cut leaves 99 and ink gives 228.
      cell = uint8_t(layer.cut ? cell * free / 255 : 255 - (255 - cell) * free / 255);
    }
}

FT_Pos to_26_6(float pixels) {
  return FT_Pos(std::lround(pixels * 64));
}

}

CoverageImage rasterize_glyph(FT_Face face, uint32_t glyph_id) {
  const FT_Int32 flags = hinting(face);
  if (!load_outline(face, glyph_id, flags)) return {};
  if (flags & FT_LOAD_FORCE_AUTOHINT) clear_gaps(face->glyph->outline);
  return rasterize(face, face->glyph->outline);
}

CoverageImage rasterize_glyph(FT_Face face, uint32_t glyph_id, toolkit::Vec2 scale, toolkit::Vec2 offset) {
  if (!load_outline(face, glyph_id, FT_LOAD_NO_HINTING)) return {};
  FT_Outline& outline = face->glyph->outline;
  const FT_Matrix matrix{FT_Fixed(scale.x * 65536), 0, 0, FT_Fixed(scale.y * 65536)};
  FT_Outline_Transform(&outline, &matrix);
  FT_Outline_Translate(&outline, to_26_6(offset.x), -to_26_6(offset.y));
  return rasterize(face, outline);
}

CoverageImage rasterize_polygon(FT_Face face, std::span<const toolkit::Vec2> points, toolkit::Vec2 scale,
                                toolkit::Vec2 offset) {
  std::vector<FT_Vector> corners;
  for (const toolkit::Vec2 point : points)
    corners.push_back({to_26_6(point.x * scale.x + offset.x), -to_26_6(point.y * scale.y + offset.y)});
  // Whether these are signed depends on the version of FreeType.
  using Tag = std::remove_pointer_t<decltype(FT_Outline::tags)>;
  using Index = std::remove_pointer_t<decltype(FT_Outline::contours)>;
  std::vector<Tag> tags(corners.size(), FT_CURVE_TAG_ON);
  // A contour ends at the index of its last point, so there must be at least one.
  auto end = Index(corners.size() - 1);
  FT_Outline outline{1, Index(corners.size()), corners.data(), tags.data(), &end, FT_OUTLINE_NONE};
  return rasterize(face, outline);
}

CoverageImage merge(std::span<const Layer> layers) {
  CoverageImage whole;
  int32_t right = INT32_MIN, bottom = INT32_MIN;
  whole.left = whole.top = INT32_MAX;
  for (const auto& [image, cut] : layers) {
    if (cut || image.empty()) continue;
    whole.left = std::min(whole.left, image.left);
    whole.top = std::min(whole.top, image.top);
    right = std::max(right, image.right());
    bottom = std::max(bottom, image.bottom());
  }
  // Without ink, right is still INT32_MIN; the first test then ends it before the subtraction
  // would overflow.
  if (right <= whole.left || right - whole.left > LARGEST_SIDE || bottom - whole.top > LARGEST_SIDE) return {};
  whole.width = right - whole.left;
  whole.height = bottom - whole.top;
  whole.cells.resize(size_t(whole.width) * size_t(whole.height));
  for (const Layer& layer : layers) blend(whole, layer);
  return whole;
}

}
