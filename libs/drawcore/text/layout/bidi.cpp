/*
 * Handles text that runs from right to left, in two steps. find_levels gives a whole paragraph to
 * ICU and stores the resulting levels in its glyphs; once the paragraph is broken into rows,
 * reorder turns the levels of each row into positions. Odd levels run from the right. The glyph
 * lists stay in the text's order throughout, and only positions change. Text without anything that
 * starts a right-to-left run skips both steps.
 */
#include "drawcore/text/layout/bidi.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <string>
#include <vector>

#include <unicode/ubidi.h>
#include <unicode/uchar.h>
#include <unicode/utf16.h>

#include "drawcore/text/font_system.h"
#include "drawcore/text/layout/layout.h"

namespace drawcore::text::text_layout {
namespace {

bool starts_right_to_left(const PlacedGlyph& glyph) {
  // No character below the Hebrew block runs from the right, so most Latin text is spared the
  // lookup.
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

// The text as it is given to Unicode's bidirectional algorithm. Each object in it is an isolate.
class BidiText {
 public:
  BidiText(const TextJob& job, std::span<const PlacedGlyph> glyphs) : job_(job) {
    text_.reserve(glyphs.size());
    places_.reserve(glyphs.size());
    for (const PlacedGlyph& glyph : glyphs) add(glyph);
    // Closes the isolate of an object that reaches the end of the text.
    enter(0);
    join_signs_to_names();
  }

  const std::u16string& text() const { return text_; }
  size_t place_of(size_t glyph) const { return places_[glyph]; }
  // Tells whether an isolate begins or ends directly before the glyph.
  bool has_edge_before(size_t glyph) const {
    const size_t place = places_[glyph];
    return place > 0 && (text_[place - 1] == FIRST_STRONG_ISOLATE || text_[place - 1] == POP_ISOLATE);
  }

 private:
  static constexpr char16_t FIRST_STRONG_ISOLATE = 0x2068, POP_ISOLATE = 0x2069, OBJECT = 0xFFFC;

  // Glyphs in a row with the same object share one isolate. Going straight from one object to
  // another writes both signs, first the closing one.
  void enter(uint64_t object) {
    if (object == open_) return;
    if (open_ != 0) text_.push_back(POP_ISOLATE);
    if (object != 0) text_.push_back(FIRST_STRONG_ISOLATE);
    open_ = object;
  }

  // Keeps the sign before the name in "@ben" and "#general" when the words around them run from the right.
  void join_signs_to_names() {
    for (size_t i = 0; i + 1 < text_.size(); ++i) {
      const bool is_sign = text_[i] == u'@' || text_[i] == u'#';
      // The sign takes on the direction of the letter after it: "@ben" is analysed as "bben". The
      // length stays the same, so places_ remains valid, and the glyphs themselves aren't touched.
      // In "a@b" the sign follows a letter and is left alone.
      if (is_sign && u_isalnum(text_[i + 1]) && (i == 0 || !u_isalnum(text_[i - 1]))) text_[i] = text_[i + 1];
    }
  }

  void add(const PlacedGlyph& glyph) {
    enter(object_of(job_, glyph));
    // Must come after enter(), so that the place is that of the character and not of an isolate
    // sign.
    places_.push_back(text_.size());
    const bool is_room = job_.sections[glyph.section].format.room > 0;
    // Otherwise a name could end its own isolate, and so reorder the text around it.
    const bool is_isolate = glyph.character >= 0x2066 && glyph.character <= 0x2069;
    // U+FFFC is neutral, so it takes its direction from what surrounds it.
    const char32_t c = is_room || glyph.plain || (is_isolate && open_ != 0) ? OBJECT : glyph.character;
    if (U_IS_BMP(c)) {
      text_.push_back(char16_t(c));
    } else {
      text_.push_back(char16_t(U16_LEAD(c)));
      text_.push_back(char16_t(U16_TRAIL(c)));
    }
  }

  const TextJob& job_;
  std::u16string text_;
  std::vector<size_t> places_;  // of the glyphs, in that text
  uint64_t open_ = 0;
};

// Mirrors brackets, so that they open towards the text inside them.
void mirror(fonts::FontSystem& fonts, const TextJob& job, PlacedGlyph& glyph) {
  const SectionFormat& format = job.sections[glyph.section].format;
  const auto mirrored = char32_t(u_charMirror(UChar32(glyph.character)));
  if (mirrored == glyph.character || format.room > 0) return;
  font::FontStack& stack = fonts.font_stack(format.font);
  const font::FontStack::Glyph& found = stack.glyph_info(mirrored);
  const PlacedGlyph plain = glyph;
  // Only the picture is that of the mirrored sign; the glyph keeps the character of the text.
  // make_glyph starts afresh, so place and level are copied back.
  glyph = make_glyph(plain.character, stack, found.face, found.info, format, plain.section);
  glyph.pos = plain.pos;
  glyph.bidi_level = plain.bidi_level;
  glyph.snap_pending = true;
}

// Returns the glyphs from left to right. Edges separate neighbouring objects of the same level, so that each keeps its
// glyphs together.
std::vector<size_t> visual_order(std::span<const PlacedGlyph> glyphs) {
  // Marks an entry that takes part in the reordering but is no glyph. Two neighbouring objects of
  // level 1 would be reversed as one run and swap places; an edge of level 0 between them lets
  // each be reversed on its own.
  constexpr size_t EDGE = SIZE_MAX;
  std::vector<UBiDiLevel> levels;
  std::vector<size_t> owners;
  const auto add = [&](uint8_t level, size_t owner) {
    // ICU's reordering takes no level above this limit.
    levels.push_back(level > UBIDI_MAX_EXPLICIT_LEVEL + 1 ? UBiDiLevel(0) : level);
    owners.push_back(owner);
  };
  for (size_t i = 0; i < glyphs.size(); ++i) {
    if (glyphs[i].edge_level != 0xFF) add(glyphs[i].edge_level, EDGE);
    add(glyphs[i].bidi_level, i);
  }
  std::vector<int32_t> seen(levels.size());
  ubidi_reorderVisual(levels.data(), int32_t(levels.size()), seen.data());
  std::vector<size_t> order;
  for (const int32_t at : seen)
    if (owners[size_t(at)] != EDGE) order.push_back(owners[size_t(at)]);
  return order;
}

}

void find_levels(fonts::FontSystem& fonts, const TextJob& job, PendingParagraph& paragraph) {
  std::vector<PlacedGlyph>& glyphs = paragraph.glyphs;
  if (std::ranges::none_of(glyphs, starts_right_to_left)) return;
  // ICU keeps a pointer to this text instead of a copy, so it has to outlive `bidi`.
  const BidiText seen(job, glyphs);
  const std::unique_ptr<UBiDi, void (*)(UBiDi*)> bidi(ubidi_open(), ubidi_close);
  UErrorCode error = U_ZERO_ERROR;
  // With the default level the first strong letter decides, and left to right applies if there is
  // none. Otherwise the paragraph always runs from the left.
  const UBiDiLevel base = job.own_direction ? UBIDI_DEFAULT_LTR : 0;
  ubidi_setPara(bidi.get(), seen.text().data(), int32_t(seen.text().size()), base, nullptr, &error);
  const UBiDiLevel* levels = ubidi_getLevels(bidi.get(), &error);
  // After a failure the glyphs keep the levels they had, and nothing is mirrored.
  if (U_FAILURE(error)) return;
  paragraph.begins_at_right = ubidi_getParaLevel(bidi.get()) & 1;
  for (size_t i = 0; i < glyphs.size(); ++i) {
    const size_t place = seen.place_of(i);
    glyphs[i].bidi_level = levels[place];
    if (glyphs[i].bidi_level & 1) mirror(fonts, job, glyphs[i]);
    // Has to follow mirror(), which makes the glyph anew without its edge level.
    if (seen.has_edge_before(i)) glyphs[i].edge_level = levels[place - 1];
  }
}

void reorder(Row& row, float pixels_per_point) {
  std::vector<PlacedGlyph>& glyphs = row.glyphs;
  row.right_to_left = std::ranges::any_of(glyphs, [](const PlacedGlyph& glyph) { return glyph.bidi_level & 1; });
  if (!row.right_to_left) return;
  // Spaces at the end of a row take the paragraph's direction, so they land at its outer end and
  // not between words.
  for (size_t i = glyphs.size(); i-- > 0 && u_isUWhiteSpace(UChar32(glyphs[i].character));)
    glyphs[i].bidi_level = row.begins_at_right;

  const std::vector<size_t> order = visual_order(glyphs);
  // The old places are copied, since the loop overwrites them in another order than it reads them.
  std::vector<float> places;
  for (const PlacedGlyph& glyph : glyphs) places.push_back(glyph.pos.x);
  double x = row.rect.min.x;
  float right = row.rect.min.x;
  for (size_t k = 0; k < order.size(); ++k) {
    const size_t i = order[k];
    PlacedGlyph& glyph = glyphs[i];
    // Neighbours that stay neighbours keep the kerning and spacing between them.
    const bool keeps_successor = glyph.bidi_level % 2 == 0 && k + 1 < order.size() && order[k + 1] == order[k] + 1;
    // Places of 10 and 17 give a step of 7 even if the advance is 8, since the pair was kerned by
    // -1.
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
