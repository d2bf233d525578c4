/*
 * Measures the kerning of a pair by shaping it and comparing the first letter's advance with its
 * usual one.
 */
#include <algorithm>
#include <memory>

#include <hb.h>

#include "drawcore/text/font/font_file.h"

namespace drawcore::text::font {

// Has the shaper place the two letters with kerning only. This works for all tables in which fonts store kerning.
int16_t FontFile::measure_kerning(char32_t left, char32_t right) {
  hb_font_t* font = shaper();
  if (!font) return 0;
  static thread_local const std::unique_ptr<hb_buffer_t, void (*)(hb_buffer_t*)> buffer(hb_buffer_create(),
                                                                                        hb_buffer_destroy);
  const uint32_t pair[] = {left, right};
  hb_buffer_reset(buffer.get());
  hb_buffer_add_utf32(buffer.get(), pair, 2, 0, 2);
  hb_buffer_guess_segment_properties(buffer.get());
  // Overrides the guess: a right-to-left script would put the second letter first.
  hb_buffer_set_direction(buffer.get(), HB_DIRECTION_LTR);
  // Ligatures and contextual forms are off, so that the letters stay two glyphs with their own
  // advances.
  constexpr auto off = [](hb_tag_t tag) { return hb_feature_t{tag, 0, 0, HB_FEATURE_GLOBAL_END}; };
  const hb_feature_t features[] = {off(HB_TAG('l', 'i', 'g', 'a')), off(HB_TAG('c', 'l', 'i', 'g')),
                                   off(HB_TAG('c', 'a', 'l', 't')), off(HB_TAG('r', 'l', 'i', 'g'))};
  hb_shape(font, buffer.get(), features, std::size(features));

  unsigned count = 0;
  const hb_glyph_info_t* glyphs = hb_buffer_get_glyph_infos(buffer.get(), &count);
  const hb_glyph_position_t* places = hb_buffer_get_glyph_positions(buffer.get(), &count);
  // Letters that still merged or split have no pair to measure.
  if (count != 2) return 0;
  // An advance of 550 where the glyph alone has 600 gives -50.
  const int kerning = places[0].x_advance - hb_font_get_glyph_h_advance(font, glyphs[0].codepoint);
  return int16_t(std::clamp(kerning, -32767, 32767));
}

}
