#pragma once

#include <array>
#include <memory>
#include <span>
#include <unordered_map>
#include <vector>

#include "drawcore/text/font/font_face.h"

namespace drawcore::text::font {

// The fonts of a family at one size. Each character is drawn by the first font that has it.
class FontStack {
 public:
  explicit FontStack(std::vector<FontFace*> faces, float pixels_per_point);

  struct Glyph {
    FontFace* face = nullptr;  // none: the stack has no fonts
    GlyphInfo info;
  };
  const Glyph& glyph_info(char32_t);  // at worst the replacement glyph
  FontFace* face_for(char32_t);       // for the shaper; none: no font has it

  std::span<FontFace* const> faces() const { return faces_; }
  float row_height() const { return row_height_; }
  float ascent() const { return ascent_; }
  float pixels_per_point() const { return pixels_per_point_; }

 private:
  Glyph find(char32_t);
  const Glyph& replacement();

  std::vector<FontFace*> faces_;
  float pixels_per_point_ = 1, row_height_ = 0, ascent_ = 0;
  std::unique_ptr<Glyph> replacement_;
  std::array<Glyph, 128> ascii_{};
  std::array<bool, 128> ascii_known_{};
  std::unordered_map<char32_t, Glyph> others_;
  std::unordered_map<char32_t, FontFace*> shapers_;
};

}
