#include "drawcore/text/layout/bidi.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <string>

#include <unicode/ubidi.h>
#include <unicode/uchar.h>
#include <unicode/utf16.h>

#include "drawcore/text/font_system.h"
#include "drawcore/text/layout/layout.h"

namespace drawcore::text::text_layout {
namespace {

bool starts_right_to_left(const PlacedGlyph& glyph) {
  if (glyph.character < 0x590) return false;
  switch (u_charDirection(UChar32(glyph.character))) {
  case U_RIGHT_TO_LEFT:
  case U_RIGHT_TO_LEFT_ARABIC:
  case U_RIGHT_TO_LEFT_EMBEDDING:
  case U_RIGHT_TO_LEFT_ISOLATE:
  case U_RIGHT_TO_LEFT_OVERRIDE:
    return true;
  default:
    return false;
  }
}

// Brackets open towards the text they hold.
void mirror(fonts::FontSystem& fonts, const TextJob& job, PlacedGlyph& glyph) {
  const auto mirrored = char32_t(u_charMirror(UChar32(glyph.character)));
  if (mirrored == glyph.character) return;
  const SectionFormat& format = job.sections[glyph.section].format;
  font::FontStack& stack = fonts.font_stack(format.font);
  const font::FontStack::Glyph& found = stack.glyph_info(mirrored);
  const PlacedGlyph plain = glyph;
  glyph = make_glyph(plain.character, stack, found.face, found.info, format, plain.section);
  glyph.pos = plain.pos;
  glyph.bidi_level = plain.bidi_level;
  glyph.snap_pending = true;
}

}

void find_levels(fonts::FontSystem& fonts, const TextJob& job, std::span<PlacedGlyph> glyphs) {
  if (std::ranges::none_of(glyphs, starts_right_to_left)) return;
  std::u16string text;
  text.reserve(glyphs.size());
  for (const PlacedGlyph& glyph : glyphs) {
    const auto c = holds_room(job, glyph) ? UChar32('a') : UChar32(glyph.character);
    if (U_IS_BMP(c)) {
      text.push_back(char16_t(c));
    } else {
      text.push_back(char16_t(U16_LEAD(c)));
      text.push_back(char16_t(U16_TRAIL(c)));
    }
  }
  const std::unique_ptr<UBiDi, void (*)(UBiDi*)> bidi(ubidi_open(), ubidi_close);
  UErrorCode error = U_ZERO_ERROR;
  ubidi_setPara(bidi.get(), text.data(), int32_t(text.size()), 0, nullptr, &error);
  const UBiDiLevel* levels = ubidi_getLevels(bidi.get(), &error);
  if (U_FAILURE(error)) return;
  for (PlacedGlyph& glyph : glyphs) {
    glyph.bidi_level = *levels;
    levels += glyph.character > 0xFFFF && !holds_room(job, glyph) ? 2 : 1;
    if (glyph.bidi_level & 1) mirror(fonts, job, glyph);
  }
}

void reorder(Row& row, float pixels_per_point) {
  std::vector<PlacedGlyph>& glyphs = row.glyphs;
  row.right_to_left = std::ranges::any_of(glyphs, [](const PlacedGlyph& glyph) { return glyph.bidi_level & 1; });
  if (!row.right_to_left) return;
  for (size_t i = glyphs.size(); i-- > 0 && u_isUWhiteSpace(UChar32(glyphs[i].character));) glyphs[i].bidi_level = 0;

  std::vector<UBiDiLevel> levels;
  std::vector<float> places;
  for (const PlacedGlyph& glyph : glyphs) {
    levels.push_back(glyph.bidi_level > UBIDI_MAX_EXPLICIT_LEVEL + 1 ? UBiDiLevel(0) : glyph.bidi_level);
    places.push_back(glyph.pos.x);
  }
  std::vector<int32_t> order(glyphs.size());
  ubidi_reorderVisual(levels.data(), int32_t(levels.size()), order.data());

  double x = row.rect.min.x;
  float right = row.rect.min.x;
  for (size_t k = 0; k < order.size(); ++k) {
    const auto i = size_t(order[k]);
    PlacedGlyph& glyph = glyphs[i];
    // Neighbours that stay neighbours keep the kerning and spacing between them.
    const bool keeps_successor = glyph.bidi_level % 2 == 0 && k + 1 < order.size() && order[k + 1] == order[k] + 1;
    const float step = keeps_successor ? places[i + 1] - places[i] : glyph.advance;
    if (glyph.snap_pending)
      snap_to_thirds(glyph, x, pixels_per_point);
    else
      glyph.pos.x = float(std::round(x * pixels_per_point) / pixels_per_point);
    glyph.snap_pending = false;
    right = std::max(right, glyph.pos.x + glyph.advance);
    x += step;
  }
  row.rect.max.x = right;
}

}
