/*
 * Shortens the last row of an elided galley and appends the overflow sign. It walks back from the
 * end of the text, so it has to run before reorder(), while the places still grow with the text's
 * order.
 */
#include "drawcore/text/layout/elision.h"

#include "drawcore/text/font_system.h"
#include "drawcore/text/layout/layout.h"
#include "drawcore/text/layout/line_breaking.h"

namespace drawcore::text::text_layout {
void end_with_overflow_sign(fonts::FontSystem& fonts, Galley& galley) {
  if (galley.rows.empty()) return;
  Row& row = galley.rows.back();
  std::vector<PlacedGlyph>& glyphs = row.glyphs;
  const TextJob& job = *galley.job;
  if (job.overflow && !job.sections.empty()) {
    const float width = wrap_width(job);
    uint8_t level = 0;
    while (true) {
      // The sign takes the format of the glyph it follows, so font and kerning are looked up again
      // after each removal.
      const uint32_t section = glyphs.empty() ? row.section : glyphs.back().section;
      const SectionFormat& format = job.sections[section].format;
      font::FontStack& stack = fonts.font_stack(format.font);
      const font::FontStack::Glyph& sign = stack.glyph_info(*job.overflow);
      double x = 0;
      if (!glyphs.empty()) {
        x = glyphs.back().right() + format.letter_spacing;
        if (sign.face) x += sign.face->pair_kerning(glyphs.back().character, *job.overflow);
      }
      const float left = glyphs.empty() ? 0 : glyphs.front().pos.x;
      // An empty row takes the sign at any width, which ends the loop.
      if (glyphs.empty() || x + sign.info.advance - left <= width) {
        glyphs.push_back(make_glyph(*job.overflow, stack, sign.face, sign.info, format, section));
        glyphs.back().bidi_level = row.begins_at_right ? 1 : level;
        snap_to_thirds(glyphs.back(), x, galley.pixels_per_point);
        break;
      }
      // Removes a cluster as a whole: all its letters but the first have no width.
      while (glyphs.size() > 1 && glyphs.back().advance == 0) glyphs.pop_back();
      // The sign inherits the level of the text it replaces, so that reorder() puts it there.
      level = glyphs.back().bidi_level;
      glyphs.pop_back();
    }
  }
  if (!glyphs.empty()) row.rect.max.x = glyphs.back().right();
}

}
