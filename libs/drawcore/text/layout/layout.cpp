/*
 * Turns a text job into a galley of placed glyphs. Each section is decoded and written by its own
 * SectionWriter into a shared list of paragraphs, whose pen runs on from one section to the next.
 * Plain letters are placed one by one, while scripts that join or stack go through the font's
 * shaper, and emoji and rooms only reserve space. layout_galley then passes the paragraphs on to
 * be analysed, broken, shortened, reordered, aligned and stacked. Up to the breaking, a paragraph
 * is one endless line in the text's order.
 */
#include "drawcore/text/layout/layout.h"

#include <algorithm>
#include <cassert>
#include <cmath>

#include <unicode/uchar.h>
#include <unicode/utf8.h>

#include "base/text/shorten.h"
#include "drawcore/text/emoji_cluster.h"
#include "drawcore/text/font_system.h"
#include "drawcore/text/layout/alignment.h"
#include "drawcore/text/layout/bidi.h"
#include "drawcore/text/layout/elision.h"
#include "drawcore/text/layout/line_breaking.h"
#include "drawcore/text/layout/row_mesh.h"

namespace drawcore::text::text_layout {
namespace {

using font::FontFace;
using font::FontStack;
using font::GlyphInfo;

// Characters from this one on may need the shaper, since they join, stack or change places.
constexpr char32_t FIRST_SHAPED = 0x300;

bool is_mark(char32_t c) {
  return c >= FIRST_SHAPED && u_charDirection(UChar32(c)) == U_DIR_NON_SPACING_MARK;
}

bool is_right_to_left_letter(char32_t c) {
  if (c < 0x590) return false;
  const UCharDirection direction = u_charDirection(UChar32(c));
  return direction == U_RIGHT_TO_LEFT_ARABIC || direction == U_RIGHT_TO_LEFT;
}

// Scripts of South and South-East Asia, conjoining Hangul, Mongolian.
bool is_complex(char32_t c) {
  // The search needs these ranges sorted and without overlaps. It finds the first range that ends
  // at or after the character, and then checks where that range begins: 0x10A0 finds the one from
  // 0x1100 on, and so isn't complex.
  constexpr CharRange RANGES[] = {{0x900, 0xFFF},   {0x1000, 0x109F}, {0x1100, 0x11FF}, {0x1700, 0x18AF},
                                  {0x1900, 0x1AAF}, {0x1B00, 0x1C4F}, {0x1CD0, 0x1CFF}, {0xA800, 0xA82F},
                                  {0xA840, 0xA8FF}, {0xA930, 0xA95F}, {0xA960, 0xA9FF}, {0xAA00, 0xAADF},
                                  {0xAAE0, 0xAAFF}, {0xABC0, 0xABFF}, {0xD7B0, 0xD7FF}, {0x11000, 0x11FFF}};
  if (c < 0x900) return false;
  const CharRange* range = std::ranges::lower_bound(RANGES, c, {}, &CharRange::last);
  return range != std::end(RANGES) && range->first <= c;
}

void decode(std::string_view text, std::u32string& characters) {
  characters.clear();
  // Counts the bytes that begin a character, so valid UTF-8 needs just one allocation. Invalid
  // bytes become U+FFFD.
  characters.reserve(size_t(std::ranges::count_if(text, [](char c) { return (c & 0xC0) != 0x80; })));
  const auto* bytes = reinterpret_cast<const uint8_t*>(text.data());
  for (size_t i = 0; i < text.size();) {
    UChar32 c = bytes[i];
    if (c < 0x80)
      ++i;
    else
      U8_NEXT_OR_FFFD(bytes, i, text.size(), c);
    characters.push_back(char32_t(c));
  }
}

// Adds the characters of one section to the paragraphs.
class SectionWriter {
 public:
  SectionWriter(fonts::FontSystem& fonts, const TextJob& job, uint32_t index, std::vector<PendingParagraph>& paragraphs)
      : job_(job),
        index_(index),
        format_(job.sections[index].format),
        stack_(fonts.font_stack(format_.font)),
        pixels_per_point_(fonts.pixels_per_point()),
        paragraphs_(paragraphs) {}

  void write(std::u32string_view text) {
    text_ = text;
    // As long as the paragraph has no glyphs, each further section sets the height anew.
    if (paragraph().glyphs.empty()) paragraph().empty_height = line_height();
    paragraph().pen += job_.sections[index_].leading;
    paragraph().glyphs.reserve(paragraph().glyphs.size() + text.size());
    // A room swallows its whole text, newlines included.
    if (format_.room > 0) return add_room();
    // A cheap test for the whole section, so that ordinary text is spared the search for clusters
    // at each letter.
    const bool has_emoji = emoji_images() && format_.font.size >= 6 && format_.colour != Colour{} &&
                           std::ranges::any_of(text, [](char32_t c) { return c >= 0x2000 || c == 0x20E3; });
    for (size_t i = 0; i < text.size();) {
      if (text[i] == U'\n' && job_.break_on_newline) {
        start_paragraph();
        ++i;
      } else if (const auto length = has_emoji ? emoji_cluster_len(text, i) : std::nullopt) {
        i += add_emoji(text.substr(i, *length));
      } else if (const size_t shaped = text[i] >= FIRST_SHAPED || is_marked(i) ? add_shaped_run(i) : 0) {
        i += shaped;
      } else {
        add_letter(text[i++]);
      }
    }
  }

 private:
  PendingParagraph& paragraph() { return paragraphs_.back(); }
  float line_height() const { return format_.line_height.value_or(stack_.row_height()); }
  bool is_marked(size_t i) const { return i + 1 < text_.size() && is_mark(text_[i + 1]); }

  void start_paragraph() {
    paragraphs_.push_back({.section = index_, .empty_height = line_height()});
    previous_face_ = nullptr;
  }

  PlacedGlyph glyph(char32_t c, FontFace* face, const GlyphInfo& info) const {
    return make_glyph(c, stack_, face, info, format_, index_);
  }

  void add_letter(char32_t c) {
    const FontStack::Glyph& found = stack_.glyph_info(c);
    double& pen = paragraph().pen;
    // Characters with neither width nor picture get no spacing and aren't remembered, so the
    // letters on both sides of them are still kerned as a pair.
    const bool is_seen = found.info.advance > 0 || found.info.image.min[0] != found.info.image.max[0];
    if (previous_face_ && is_seen) {
      // Spacing goes before a letter and not after it, so none is left over at the end. A
      // section's first letter gets none either, since each section has a new writer.
      pen += format_.letter_spacing;
      // Only alphabets have kerning; the signs of East Asia keep their squares.
      if (previous_face_ == found.face && c < 0x2E80) pen += found.face->pair_kerning(previous_, c);
    }
    PlacedGlyph placed = glyph(c, found.face, found.info);
    snap_to_thirds(placed, pen, pixels_per_point_);
    paragraph().glyphs.push_back(placed);
    // The pen keeps the exact place while the glyph was snapped, so rounding errors don't add up.
    pen += found.info.advance;
    if (!is_seen) return;
    previous_face_ = found.face;
    previous_ = c;
  }

  void add_room() {
    // A room of 30 with a text of three characters gives each 10, so the cursor has a place
    // between them.
    const float share = format_.room / float(text_.size());
    for (const char32_t c : text_) {
      PlacedGlyph placed = glyph(c, nullptr, {.advance = share});
      placed.pos.x = float(paragraph().pen);
      paragraph().glyphs.push_back(placed);
      paragraph().pen += share;
    }
    previous_face_ = nullptr;
  }

  // Leaves room for a picture that the painter adds. Returns how many characters it replaces.
  size_t add_emoji(std::u32string_view cluster) {
    // A newline inside the cluster is left to write(), which starts a paragraph there.
    if (job_.break_on_newline) cluster = cluster.substr(0, cluster.find(U'\n'));
    // At a font size of 20 this makes 25. The cluster's first character gets all of it, the others
    // none.
    float advance = format_.font.size * 1.15f + 2;
    for (const char32_t c : cluster) {
      PlacedGlyph placed = glyph(c, nullptr, {.advance = advance});
      placed.pos.x = float(std::round(paragraph().pen * pixels_per_point_) / pixels_per_point_);
      paragraph().glyphs.push_back(placed);
      paragraph().pen += advance;
      advance = 0;
    }
    previous_face_ = nullptr;
    return cluster.size();
  }

  struct Run {
    size_t length = 0;
    bool right_to_left = false;
  };

  // Finds the letters from `begin` on that may change each other's shape, as far as the font has them.
  Run find_run(size_t begin, FontFace& face) const {
    // The first letter decides what may follow: letters from the right, complex scripts, or for
    // all others only marks. The run also ends at the first character that the font lacks, which
    // is then tried with another font.
    const bool right_to_left = is_right_to_left_letter(text_[begin]);
    const bool complex = is_complex(text_[begin]);
    size_t end = begin + 1;
    for (; end < text_.size(); ++end) {
      const char32_t c = text_[end];
      const bool belongs = is_mark(c) || (right_to_left && is_right_to_left_letter(c)) || (complex && is_complex(c)) ||
                           ((right_to_left || complex) && (c == 0x200C || c == 0x200D));
      if (!belongs || !face.has_glyph(c)) break;
    }
    return {end - begin, right_to_left};
  }

  // Returns how many characters it has placed; 0: they don't need the shaper.
  size_t add_shaped_run(size_t begin) {
    const char32_t first = text_[begin];
    if (!is_right_to_left_letter(first) && !is_complex(first) && !is_marked(begin)) return 0;
    FontFace* face = stack_.face_for(first);
    if (!face) return 0;
    const Run run = find_run(begin, *face);
    // Here the font lacks the mark after an ordinary letter, so the letter is placed without the
    // shaper.
    if (run.length == 1 && !run.right_to_left && !is_complex(first)) return 0;
    const std::vector<font::ShapedCluster> clusters = face->shape_run(text_.substr(begin, run.length));
    size_t at = begin;
    for (const font::ShapedCluster& cluster : clusters) {
      add_cluster(text_.substr(at, cluster.length), *face, cluster.glyph, run.right_to_left);
      // The clusters come in the text's order. Should they cover less than the run, write() goes
      // on with the rest.
      at += cluster.length;
    }
    if (at > begin) previous_face_ = nullptr;
    return at - begin;
  }

  // The first letter gets the picture and the width; the others are at its end, with neither. If the letters run from
  // the right, each gets a share of the width, so that the cursor can be placed between them; the last is leftmost.
  void add_cluster(std::u32string_view letters, FontFace& face, const GlyphInfo& info, bool right_to_left) {
    double& pen = paragraph().pen;
    // Marks get no share: two letters and a mark with an advance of 12 are given 6, 6 and 0. If no
    // letter is counted, the first character takes everything.
    const auto from_the_right = right_to_left ? std::ranges::count_if(letters, is_right_to_left_letter) : 0;
    const auto shares = std::max(from_the_right, ptrdiff_t(1));
    ptrdiff_t shared = 0;
    for (size_t i = 0; i < letters.size(); ++i) {
      const bool has_share = from_the_right ? is_right_to_left_letter(letters[i]) : i == 0;
      if (has_share) ++shared;
      // The last letter with a share gets the picture, since it will stand leftmost. In a run from
      // the left, that is the first letter.
      GlyphInfo own = has_share && shared == shares ? info : GlyphInfo{};
      own.advance = has_share ? info.advance / float(shares) : 0;
      PlacedGlyph placed = glyph(letters[i], &face, own);
      placed.pos.x = float(pen);
      placed.snap_pending = right_to_left;  // bidi moves it first
      if (i == 0 && !right_to_left) snap_to_thirds(placed, pen, pixels_per_point_);
      paragraph().glyphs.push_back(placed);
      pen += own.advance;
    }
  }

  const TextJob& job_;
  const uint32_t index_;
  const SectionFormat& format_;
  FontStack& stack_;
  const float pixels_per_point_;
  std::vector<PendingParagraph>& paragraphs_;
  std::u32string_view text_;
  FontFace* previous_face_ = nullptr;  // of the letter placed last; null after anything else
  char32_t previous_ = 0;
};

// At most that many bytes of a text are laid out. A screen shows a few thousand letters, and text fields lay out long
// texts in pieces.
constexpr size_t LONGEST = 64 * 1024;

std::vector<PendingParagraph> write_paragraphs(fonts::FontSystem& fonts, const TextJob& job) {
  // One paragraph exists from the start, so that back() is valid and an empty text still has one.
  std::vector<PendingParagraph> paragraphs(1);
  std::u32string characters;
  for (uint32_t i = 0; i < job.sections.size(); ++i) {
    const auto& [leading, begin, end, format] = job.sections[i];
    assert(begin <= end && end <= job.text.size());
    // Relies on sections in the text's order. The limit counts from the start of the text: a
    // section that begins at 60 KiB can add 4 KiB at most.
    if (begin >= LONGEST) break;
    decode(::text::first_bytes(std::string_view(job.text).substr(begin, end - begin), LONGEST - begin), characters);
    SectionWriter(fonts, job, i, paragraphs).write(characters);
  }
  return paragraphs;
}

// Longer texts get no meshes in advance: those take a hundred bytes for each letter, and a screen shows only a few
// thousand letters.
constexpr size_t LONGEST_MESHED = 32 * 1024;

}

// The face may be null, for rooms and emoji; the glyph then keeps the measures of the whole stack.
PlacedGlyph make_glyph(char32_t c, const FontStack& stack, FontFace* face, const GlyphInfo& info,
                       const SectionFormat& format, uint32_t section) {
  PlacedGlyph glyph{.character = c,
                    .advance = info.advance,
                    .line_height = format.line_height.value_or(stack.row_height()),
                    .stack_ascent = stack.ascent(),
                    .stack_height = stack.row_height(),
                    .face_ascent = stack.ascent(),
                    .face_height = stack.row_height(),
                    .image = info.image,
                    .plain = info.plain,
                    .section = section};
  // All scripts share the baseline of the first font. Icons, and text among icons, are centred in the row.
  if (face && (face->is_icon_font() || stack.faces()[0]->is_icon_font())) {
    glyph.face_ascent = face->ascent();
    glyph.face_height = face->height();
  }
  // An ascent in the format overrides the centring above. Equal heights make the centring term in
  // stack_rows() zero.
  if (format.ascent > 0) {
    glyph.face_ascent = format.ascent;
    glyph.face_height = glyph.stack_height;
  }
  return glyph;
}

// For x = 10.4 at two pixels per point, 20.8 pixels become pixel 20 and two thirds, so pos.x is
// 10. A rest of 0.9 rounds to three thirds and carries over into the next pixel.
void snap_to_thirds(PlacedGlyph& glyph, double x, float pixels_per_point) {
  const double pixels = x * pixels_per_point;
  double whole = std::floor(pixels);
  long thirds = std::lround((pixels - whole) * 3);
  if (thirds == 3) {
    ++whole;
    thirds = 0;
  }
  GlyphImage& image = glyph.image;
  if (image.min[0] != image.max[0]) {
    // Adding the old thirds first undoes the last shift, so a glyph can be snapped repeatedly:
    // columns 30 to 60 become 28 to 58 for two thirds, and then 29 to 59 for one. The limit keeps
    // the unsigned start of the picture from falling below 0.
    thirds = std::min(thirds, long(image.min[0]) + glyph.thirds);
    image.min[0] = uint16_t(image.min[0] + glyph.thirds - thirds);
    image.max[0] = uint16_t(image.max[0] + glyph.thirds - thirds);
  }
  glyph.pos.x = float(whole / pixels_per_point);
  glyph.thirds = uint8_t(thirds);
}

// The inverse of snapping: pos.x = 10 and two thirds at two pixels per point give 10.33.
double exact_place(const PlacedGlyph& glyph, float pixels_per_point) {
  return glyph.pos.x + glyph.thirds / (3.0 * pixels_per_point);
}

Galley layout_galley(fonts::FontSystem& fonts, std::shared_ptr<const TextJob> shared_job) {
  const TextJob& job = *shared_job;
  Galley galley{.job = shared_job, .pixels_per_point = fonts.pixels_per_point()};
  // No rows at all still counts as elided, but there is no row for an overflow sign.
  if (job.max_rows == 0) {
    galley.elided = true;
    return galley;
  }
  std::vector<PendingParagraph> paragraphs = write_paragraphs(fonts, job);
  // Levels depend on the whole paragraph, so they are found before it is broken. Reordering needs
  // finished rows, including the overflow sign, and alignment needs the reordered places.
  for (PendingParagraph& paragraph : paragraphs) find_levels(fonts, job, paragraph);
  break_into_rows(job, std::move(paragraphs), galley);
  if (galley.elided) end_with_overflow_sign(fonts, galley);
  for (Row& row : galley.rows) reorder(row, galley.pixels_per_point);
  align_rows(galley);
  stack_rows(galley);
  galley.meshed = job.text.size() <= LONGEST_MESHED;
  // Comes last, when the glyphs no longer move.
  if (galley.meshed) make_meshes(galley);
  return galley;
}

}
