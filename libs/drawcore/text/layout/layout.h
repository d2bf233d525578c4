#pragma once

#include <memory>
#include <vector>

#include "drawcore/text/font/font_stack.h"
#include "drawcore/text/galley.h"

namespace drawcore::text::fonts {
class FontSystem;
}

namespace drawcore::text::text_layout {

// The text between two newlines, before it is broken into rows.
struct PendingParagraph {
  std::vector<PlacedGlyph> glyphs;  // in the text's order
  double pen = 0;                   // where the next glyph starts
  uint32_t section = 0;             // where it begins
  float empty_height = 0;           // of its row if it has no glyphs
  bool begins_at_right = false;
};

Galley layout_galley(fonts::FontSystem&, std::shared_ptr<const TextJob>);

// Makes the glyph of one character; its position is set later.
PlacedGlyph make_glyph(char32_t, const font::FontStack&, font::FontFace*, const font::GlyphInfo&, const SectionFormat&,
                       uint32_t section);

// The number of the object to which the glyph belongs; 0: none. A section with room for something else is an object
// even without a number.
inline uint64_t object_of(const TextJob& job, const PlacedGlyph& glyph) {
  const SectionFormat& format = job.sections[glyph.section].format;
  if (format.object != 0) return format.object;
  return format.room > 0 ? uint64_t(glyph.section + 1) << 32 : 0;
}

// A glyph's picture has three columns for each pixel. So the glyph is put on a whole pixel, and the part of the picture
// that is shown moves by thirds.
void snap_to_thirds(PlacedGlyph&, double x, float pixels_per_point);
double exact_place(const PlacedGlyph&, float pixels_per_point);

}
