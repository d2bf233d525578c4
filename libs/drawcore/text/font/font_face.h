#pragma once

#include <string_view>
#include <unordered_map>
#include <vector>

#include "drawcore/glyph_atlas.h"
#include "drawcore/text/font/font_file.h"
#include "drawcore/text/galley.h"

struct FT_SizeRec_;

namespace drawcore::text::hinted {
struct CoverageImage;
}

namespace drawcore::text::font {

struct GlyphInfo {
  float advance = 0;  // in points
  GlyphImage image;
  bool plain = false;
};

// Letters that the shaper joined into one picture.
struct ShapedCluster {
  size_t length = 0;  // in characters
  GlyphInfo glyph;
};

// A font at one size. Its file is opened when a letter is first needed that the font may have.
class FontFace {
 public:
  FontFace(FontFile&, texture_atlas::GlyphAtlas&, float pixels_per_point, float size);
  ~FontFace();
  FontFace(const FontFace&) = delete;
  FontFace& operator=(const FontFace&) = delete;

  bool has_glyph(char32_t);               // without making its picture
  const GlyphInfo* glyph_info(char32_t);  // none: the font can't draw it

  // The clusters cover the whole run, in the text's order. None: it can't be shaped.
  std::vector<ShapedCluster> shape_run(std::u32string_view run);
  float pair_kerning(char32_t left, char32_t right);  // in points

  const std::string& name() const { return file_.name(); }
  bool is_icon_font() const { return plain_; }
  float ascent() { return metrics().ascent; }
  float height() { return metrics().height; }

 private:
  struct Metrics {
    float ascent = 0, height = 0, y_offset = 0;
  };
  const Metrics& metrics();
  std::optional<GlyphInfo> make_glyph(char32_t);
  FT_FaceRec_* outlines_at_size();
  hinted::CoverageImage rasterize(uint32_t glyph_id);
  hinted::CoverageImage rasterize(const GlyphRecipe&);
  GlyphImage store(const hinted::CoverageImage&);
  struct ShapedGlyph;
  GlyphImage cluster_image(std::span<const ShapedGlyph>);

  FontFile& file_;
  texture_atlas::GlyphAtlas& atlas_;
  float pixels_per_point_;
  float size_;       // in points, without the font's own scale
  float em_pixels_;  // with that scale
  bool plain_;       // icon fonts: grey coverage, never subpixels
  std::optional<Metrics> metrics_;
  FT_SizeRec_* outline_size_ = nullptr;
  std::unordered_map<char32_t, GlyphInfo> glyphs_;
  std::unordered_map<uint64_t, GlyphImage> clusters_;
};

}
