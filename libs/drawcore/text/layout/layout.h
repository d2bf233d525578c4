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
  float empty_height = 0;           // of its row, when it has no glyphs
  bool begins_at_right = false;
};

Galley layout_galley(fonts::FontSystem&, std::shared_ptr<const TextJob>);

// What one character of a section looks like; its place stays open.
PlacedGlyph make_glyph(char32_t, const font::FontStack&, font::FontFace*, const font::GlyphInfo&, const SectionFormat&,
                       uint32_t section);

// The object of which the glyph is a part; 0: none. Room without a number is an object by itself.
inline uint64_t object_of(const TextJob& job, const PlacedGlyph& glyph) {
  const SectionFormat& format = job.sections[glyph.section].format;
  if (format.object != 0) return format.object;
  return format.room > 0 ? uint64_t(glyph.section + 1) << 32 : 0;
}

// Pictures hold three columns a pixel: a glyph stands on a whole pixel and its picture's window moves by the thirds.
void snap_to_thirds(PlacedGlyph&, double x, float pixels_per_point);
double exact_place(const PlacedGlyph&, float pixels_per_point);

}
