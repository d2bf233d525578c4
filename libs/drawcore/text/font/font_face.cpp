/*
 * Supplies the glyphs of one font at one size, drawn on demand into a shared atlas. `glyph_info`
 * looks in its cache first; otherwise `make_glyph` gets coverage from a `rasterize` method, and
 * `store` copies it into the atlas. Coverage and atlas have three columns to a pixel. Drawing
 * works in pixels with `em_pixels_`, whereas advances, offsets and kerning are handed out in
 * points, so they are divided by `pixels_per_point_`.
 */
#include "drawcore/text/font/font_face.h"

#include <algorithm>
#include <array>
#include <cmath>

#include <ft2build.h>
#include <unicode/uchar.h>

#include "base/text/characters.h"
#include "drawcore/text/font/hinted.h"
#include FT_FREETYPE_H
#include FT_SIZES_H

namespace drawcore::text::font {
namespace {

using hinted::CoverageImage;

bool names_icon_font(std::string_view font) {
  const std::string name = ::text::lower(font);
  return name.contains("icons") || name.contains("segmdl2");
}

// The built-in fonts have pictures of their own for characters that mean something else.
bool is_ignored(const std::string& font, char32_t c) {
  constexpr std::u32string_view EVERYWHERE = U"\x534D\x5350\xE0FF\xEFFD\xF0FF\xF200";
  if (font == "emoji-icon-font" && c >= 0xFF33 && c <= 0xFF39) return true;
  if (!EVERYWHERE.contains(c)) return false;
  return font == "Hack" || font == "Ubuntu-Light" || font == "emoji-icon-font" || font == "NotoEmoji-Regular";
}

// Joiners, direction marks, variation selectors and the like. The Hangul fillers aren't among them, since they should
// take up space.
bool is_invisible(char32_t c) {
  // Below the soft hyphen 0xAD just the carriage return counts, which spares common letters the
  // ICU lookup.
  if (c < 0xAD) return c == U'\r';
  const bool filler = c == 0x115F || c == 0x1160 || c == 0x3164 || c == 0xFFA0;
  return !filler && u_hasBinaryProperty(UChar32(c), UCHAR_DEFAULT_IGNORABLE_CODE_POINT);
}

// Converts coverage to the texels that the painter expects.
const std::array<uint8_t, 256> TEXEL_OF_COVERAGE = [] {
  std::array<uint8_t, 256> texels{};
  // The power lifts the middle values: coverage 128 becomes 187, while 0 and 255 stay as they are.
  for (int i = 1; i < 256; ++i) texels[size_t(i)] = uint8_t(std::pow(float(i) / 255, 0.45f) * 255 + 0.5f);
  return texels;
}();

// Rounds down for negative columns too, where plain division would round towards zero: -1 gives
// -1, -3 gives -1 and -4 gives -2.
int32_t floor_third(int32_t columns) {
  return columns >= 0 ? columns / 3 : -((2 - columns) / 3);
}

}

FontFace::FontFace(FontFile& file, texture_atlas::GlyphAtlas& atlas, float pixels_per_point, float size)
    : file_(file),
      atlas_(atlas),
      pixels_per_point_(pixels_per_point),
      size_(size),
      em_pixels_(size * pixels_per_point * file.data().tweak.scale),
      plain_(names_icon_font(file.name())) {}

FontFace::~FontFace() {
  // FreeType needs the face for this, so the font file must still have it open. The size is null
  // if no outline was asked for.
  if (outline_size_) FT_Done_Size(outline_size_);
}

const FontFace::Metrics& FontFace::metrics() {
  if (metrics_) return *metrics_;
  const FontFile::Metrics& em = file_.metrics();
  const FontTweak& tweak = file_.data().tweak;
  const float scaled = size_ * tweak.scale;
  const float ascent = em.ascent * size_, descent = em.descent * size_;
  // The last term keeps a font that the tweak shrinks in the middle of its line; at scale 1 it is
  // zero. The sum is then rounded to whole pixels: at 2 pixels per point, 0.7 becomes 0.5.
  const float shift = scaled * (tweak.y_offset_factor + tweak.line_gap_factor * em.line_gap) + tweak.y_offset -
                      (1 - tweak.scale) * 0.5f * (ascent + descent);
  metrics_ = {.ascent = ascent + tweak.baseline_offset_factor * scaled,
              .height = ascent - descent + em.line_gap * size_,
              .y_offset = std::round(pixels_per_point_ * shift) / pixels_per_point_};
  return *metrics_;
}

bool FontFace::has_glyph(char32_t c) {
  // Invisible characters count as present even if the font has no glyph for them, since
  // `make_glyph` gives them an empty one.
  return (file_.glyph_id(c) != 0 && !is_ignored(file_.name(), c)) || is_invisible(c);
}

const GlyphInfo* FontFace::glyph_info(char32_t c) {
  if (const auto known = glyphs_.find(c); known != glyphs_.end()) return &known->second;
  // Made before anything is inserted, because a tab or thin space calls this method again for the
  // space. Failures aren't kept, so a missing character is looked up anew each time.
  const std::optional<GlyphInfo> made = make_glyph(c);
  return made ? &glyphs_.emplace(c, *made).first->second : nullptr;
}

std::optional<GlyphInfo> FontFace::make_glyph(char32_t c) {
  if (is_ignored(file_.name(), c)) return {};
  if (is_invisible(c)) return GlyphInfo{};
  if (c == U'\t' || c == U'\u2009') {
    if (const GlyphInfo* space = glyph_info(U' ')) {
      GlyphInfo like = *space;
      // A tab is four spaces wide. A thin space is half a space, but at most a sixth of the
      // height: with a space of 4 and a height of 18 it is 2.
      like.advance = c == U'\t' ? space->advance * 4 : std::min(space->advance * 0.5f, height() / 6);
      return like;
    }
  }
  const uint32_t glyph_id = file_.glyph_id(c);
  if (glyph_id == 0) return {};
  // A recipe replaces the picture alone; the advance still comes from the font's glyph, so the
  // font must have one.
  const GlyphRecipe* recipe = file_.data().recipe ? file_.data().recipe(c) : nullptr;
  const CoverageImage image = recipe ? rasterize(*recipe) : rasterize(glyph_id);
  return GlyphInfo{file_.advance(glyph_id) * em_pixels_ / pixels_per_point_, store(image), plain_ && !image.empty()};
}

FT_FaceRec_* FontFace::outlines_at_size() {
  const FT_Face outlines = file_.outlines();
  if (!outlines) return nullptr;
  // The face is shared through the file and has one active size, so this object's own size must be
  // made active before each drawing.
  if (outline_size_) {
    FT_Activate_Size(outline_size_);
  } else if (FT_New_Size(outlines, &outline_size_) == 0) {
    FT_Activate_Size(outline_size_);
    // FreeType takes sizes in 64ths, and at 72 dots per inch a point is a pixel: an em of 28
    // pixels is passed as 1792. The minimum of 1 keeps a tiny size from becoming 0.
    FT_Set_Char_Size(outlines, 0, std::max(FT_F26Dot6(std::lround(em_pixels_ * 64)), FT_F26Dot6(1)), 72, 72);
  }
  return outlines;
}

CoverageImage FontFace::rasterize(uint32_t glyph_id) {
  const FT_Face outlines = outlines_at_size();
  return outlines ? hinted::rasterize_glyph(outlines, glyph_id) : CoverageImage{};
}

// The em box stands on the baseline; the recipe's places are relative to its top left corner.
CoverageImage FontFace::rasterize(const GlyphRecipe& recipe) {
  const FT_Face outlines = outlines_at_size();
  if (!outlines) return {};
  const float em = em_pixels_;
  std::vector<hinted::Layer> layers;
  for (const auto& [kind, letter, polygon, scale, offset] : recipe) {
    const bool cut = kind == GlyphPart::Cut;
    if (letter) {
      // A letter is placed by its baseline, the bottom of its own scaled em box. At scale 0.5 and
      // offset 0 that is (0 + 0.5 - 1) em, half an em above the line. Polygons are placed by their
      // top left corner, so they leave out the scale.
      const toolkit::Vec2 place{offset.x * em, (offset.y + scale.y - 1) * em};
      layers.push_back({hinted::rasterize_glyph(outlines, FT_Get_Char_Index(outlines, letter), scale, place), cut});
    } else {
      const toolkit::Vec2 place{offset.x * em, (offset.y - 1) * em};
      layers.push_back({hinted::rasterize_polygon(outlines, polygon, scale * em, place), cut});
    }
  }
  return hinted::merge(layers);
}

// Adds empty columns on both sides, so that the layout can move the visible part by thirds of a pixel.
GlyphImage FontFace::store(const CoverageImage& image) {
  if (image.empty()) return {};
  constexpr uint32_t BEFORE = 4, AFTER = 2;
  // Widens the image to whole pixels, with at least two empty columns on the left and four on the
  // right. With left = 1 and right() = 11, `first` is -1 and `pixels` is 5 + 1 = 6, so the picture
  // spans 18 columns from -3.
  const int32_t first = floor_third(image.left - 2);
  const int32_t pixels = floor_third(image.right() + 6) - first;
  const uint32_t width = uint32_t(pixels) * 3, height = uint32_t(image.height);
  // A letter with hundreds of marks is so tall that it would leave no room for others.
  const uint32_t room = atlas_.image().width;
  // The character then shows nothing but keeps its advance, which `make_glyph` sets separately.
  if (width + BEFORE + AFTER > room || height > room / 4) return {};
  const PixelSize at = atlas_.allocate(width + BEFORE + AFTER, height);
  AlphaImage& texels = atlas_.image();
  // The difference is at least 2, thanks to the margin taken off above, so the cast can't wrap.
  const uint32_t column = at[0] + BEFORE + uint32_t(image.left - first * 3);
  // Cells without coverage are skipped, which relies on the allocated area being blank.
  for (uint32_t y = 0; y < height; ++y)
    for (uint32_t x = 0; x < uint32_t(image.width); ++x)
      if (const uint8_t cover = image.cells[y * uint32_t(image.width) + x])
        texels.at(column + x, at[1] + y) = TEXEL_OF_COVERAGE[cover];

  const float p = pixels_per_point_;
  // The rectangle in the atlas leaves out the spare columns of BEFORE and AFTER. It is three
  // texels wide for each pixel of `size`.
  return {.offset = {float(first) / p, float(image.top) / p + metrics().y_offset},
          .size = {float(pixels) / p, float(height) / p},
          .min = {uint16_t(at[0] + BEFORE), uint16_t(at[1])},
          .max = {uint16_t(at[0] + BEFORE + width), uint16_t(at[1] + height)}};
}

float FontFace::pair_kerning(char32_t left, char32_t right) {
  // The font gives kerning as a part of the em: -0.05 with an em of 28 pixels at 2 pixels per
  // point moves the letter by -0.7 points.
  return file_.kerning(left, right) * em_pixels_ / pixels_per_point_;
}

}
