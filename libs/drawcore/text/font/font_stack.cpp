/*
 * Finds for each character the first font in the list that has it, and keeps the answer.
 * glyph_info() makes the picture and falls back to the replacement; face_for() only asks whether a
 * font has the character, and keeps a null when none does.
 */
#include "drawcore/text/font/font_stack.h"

#include <algorithm>

#include "base/log.h"

namespace drawcore::text::font {

FontStack::FontStack(std::vector<FontFace*> faces, float pixels_per_point)
    : faces_(std::move(faces)), pixels_per_point_(pixels_per_point) {
  // The first font alone sets the row's height and ascent, whichever fonts draw the letters.
  if (faces_.empty()) return;
  row_height_ = faces_[0]->height();
  ascent_ = faces_[0]->ascent();
}

// The reference stays good while the stack lives: the array is fixed and the map's nodes don't
// move.
const FontStack::Glyph& FontStack::glyph_info(char32_t c) {
  if (c < ascii_.size()) {
    if (!ascii_known_[c]) {
      ascii_[c] = find(c);
      ascii_known_[c] = true;
    }
    return ascii_[c];
  }
  const auto known = others_.find(c);
  return known != others_.end() ? known->second : others_.emplace(c, find(c)).first->second;
}

FontFace* FontStack::face_for(char32_t c) {
  const auto [known, is_new] = shapers_.try_emplace(c, nullptr);
  if (is_new) {
    const auto face = std::ranges::find_if(faces_, [c](FontFace* face) { return face->has_glyph(c); });
    if (face != faces_.end()) known->second = *face;
  }
  return known->second;
}

FontStack::Glyph FontStack::find(char32_t c) {
  for (FontFace* face : faces_)
    if (const GlyphInfo* info = face->glyph_info(c)) return {face, *info};
  return replacement();
}

// Found when it is first needed: a box, or at least a question mark.
const FontStack::Glyph& FontStack::replacement() {
  if (replacement_) return *replacement_;
  // Starts as the empty glyph, which stays if neither sign is found.
  replacement_ = std::make_unique<Glyph>(Glyph{faces_.empty() ? nullptr : faces_[0], {}});
  for (const char32_t sign : {U'\u25FB', U'?'})
    for (FontFace* face : faces_)
      if (const GlyphInfo* info = face->glyph_info(sign)) {
        *replacement_ = {face, *info};
        return *replacement_;
      }
  log::warn("drawcore::text::font", "Failed to find replacement characters '◻' or '?'. Will use empty glyph.");
  return *replacement_;
}

}
