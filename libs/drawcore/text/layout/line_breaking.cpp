#include "drawcore/text/layout/line_breaking.h"

#include <algorithm>
#include <memory>
#include <optional>

#include <unicode/brkiter.h>
#include <unicode/uchar.h>

namespace drawcore::text::text_layout {
namespace {

int line_break_class(char32_t c) {
  return u_getIntPropertyValue(UChar32(c), UCHAR_LINE_BREAK);
}

// False for closing signs, punctuation, dashes, small kana, and marks that lengthen or repeat.
bool may_start_row(char32_t c) {
  switch (line_break_class(c)) {
  case U_LB_CLOSE_PUNCTUATION:
  case U_LB_CLOSE_PARENTHESIS:
  case U_LB_QUOTATION:
  case U_LB_EXCLAMATION:
  case U_LB_INFIX_NUMERIC:
  case U_LB_BREAK_AFTER:
  case U_LB_NONSTARTER:
  case U_LB_CONDITIONAL_JAPANESE_STARTER:
    return false;
  default:
    return true;
  }
}

bool is_space(char32_t c) {
  return c != 0xA0 && u_isUWhiteSpace(UChar32(c));
}

bool is_cjk(char32_t c) {
  return (c >= 0x4E00 && c <= 0x9FFF) || (c >= 0x3400 && c <= 0x4DBF) || (c >= 0x2B740 && c <= 0x2B81F) ||
         (c >= 0x3040 && c <= 0x30FF);
}

bool is_hiragana(char32_t c) {
  return c >= 0x3040 && c <= 0x309F;
}

// Most Japanese phrases end with hiragana, and the next one begins with another script. But "お" and "ご" belong to the
// word after them, and a single hiragana between other signs belongs to a verb, unless it is a particle. In Chinese,
// only punctuation ends a phrase.
bool is_within_phrase(char32_t before, char32_t c, char32_t next) {
  constexpr std::u32string_view PARTICLES = U"はがのにでとへもや";
  if (!u_isalnum(UChar32(c)) || (!is_cjk(c) && !is_cjk(next)) || c == U'を') return false;
  if (!is_hiragana(c) || is_hiragana(next) || c == U'お' || c == U'ご') return true;
  return !is_hiragana(before) && !PARTICLES.contains(c);
}

// Some scripts have no spaces between words, so only a dictionary knows where a word ends.
bool needs_dictionary(const PlacedGlyph& glyph) {
  return glyph.character >= 0xE00 && line_break_class(glyph.character) == U_LB_COMPLEX_CONTEXT;
}

// For each glyph, whether a word of such a script ends with it. Empty: the text has no such script.
std::vector<bool> find_word_ends(std::span<const PlacedGlyph> glyphs) {
  if (std::ranges::none_of(glyphs, needs_dictionary)) return {};
  static thread_local const std::unique_ptr<icu::BreakIterator> words = [] {
    UErrorCode error = U_ZERO_ERROR;
    return std::unique_ptr<icu::BreakIterator>(icu::BreakIterator::createLineInstance(icu::Locale::getRoot(), error));
  }();
  if (!words) return {};
  icu::UnicodeString text;
  std::vector<size_t> glyph_at;
  for (size_t i = 0; i < glyphs.size(); ++i) {
    text.append(UChar32(glyphs[i].character));
    glyph_at.resize(size_t(text.length()), i);
  }
  std::vector<bool> ends(glyphs.size());
  words->setText(text);
  for (int32_t end = words->first(); end != icu::BreakIterator::DONE; end = words->next())
    if (end > 0 && needs_dictionary(glyphs[glyph_at[size_t(end) - 1]])) ends[glyph_at[size_t(end) - 1]] = true;
  return ends;
}

// The latest glyphs after which the row may end, one for each kind of place, from good to bad.
class BreakCandidates {
 public:
  BreakCandidates(const TextJob& job, std::span<const PlacedGlyph> glyphs)
      : job_(job), glyphs_(glyphs), word_ends_(find_word_ends(glyphs)) {}

  void add(size_t i) {
    const bool is_last = i + 1 == glyphs_.size();
    if (!is_last && is_one_room(i, i + 1)) return;
    if (!is_last && stays_whole(i) && is_one_object(i, i + 1)) {
      (is_space(glyphs_[i].character) ? word_of_object_ : within_object_) = i;
      return;
    }
    const char32_t c = glyphs_[i].character;
    const char32_t next = is_last ? 0 : glyphs_[i + 1].character;
    const bool is_before_sign = !is_last && (is_cjk(next) || stays_whole(i + 1));
    const bool may_go_on = is_last || stays_whole(i + 1) || may_start_row(next);
    if (is_space(c) || ((is_cjk(c) || stays_whole(i)) && may_go_on) || (!word_ends_.empty() && word_ends_[i]))
      add_good(i, c, next);
    else if (c == U'-')
      dash_ = i;
    else if (c < 0x80 && u_ispunct_ascii(c))
      punctuation_ = i;
    else if (is_before_sign && line_break_class(c) != U_LB_OPEN_PUNCTUATION)
      add_good(i, c, next);
    any_ = i;
  }

  bool has_good(bool anywhere) const { return anywhere ? any_.has_value() : good_.has_value(); }

  std::optional<size_t> best(bool anywhere) const {
    if (anywhere) return any_ ? any_ : std::max(word_of_object_, within_object_);
    for (const auto& candidate : {good_, dash_, punctuation_, any_, word_of_object_})
      if (candidate) return candidate;
    return within_object_;
  }

  std::optional<size_t> phrase_end() const { return phrase_; }

  void forget_until(size_t last) {
    for (auto* candidate : {&good_, &phrase_, &dash_, &punctuation_, &any_, &word_of_object_, &within_object_})
      if (*candidate && **candidate <= last) candidate->reset();
  }

 private:
  void add_good(size_t i, char32_t c, char32_t next) {
    good_ = i;
    if (!is_within_phrase(i > 0 ? glyphs_[i - 1].character : 0, c, next)) phrase_ = i;
  }

  static bool u_ispunct_ascii(char32_t c) {
    return (c >= 0x21 && c <= 0x2F) || (c >= 0x3A && c <= 0x40) || (c >= 0x5B && c <= 0x60) || (c >= 0x7B && c <= 0x7E);
  }

  const SectionFormat& format(size_t i) const { return job_.sections[glyphs_[i].section].format; }
  bool is_one_room(size_t i, size_t next) const {
    return glyphs_[i].section == glyphs_[next].section && format(i).room > 0;
  }
  bool is_one_object(size_t i, size_t next) const {
    return object_of(job_, glyphs_[i]) == object_of(job_, glyphs_[next]);
  }
  // An object that isn't broken. Like a sign of East Asia, it may begin or end a row without a space beside it.
  bool stays_whole(size_t i) const {
    const SectionFormat& own = format(i);
    return own.object != 0 ? own.stays_whole : own.room > 0;
  }

  const TextJob& job_;
  std::span<const PlacedGlyph> glyphs_;
  std::vector<bool> word_ends_;
  std::optional<size_t> good_, phrase_, dash_, punctuation_, any_, word_of_object_, within_object_;
};

Row make_row(std::vector<PlacedGlyph> glyphs, bool begins_at_right) {
  Row row;
  row.begins_at_right = begins_at_right;
  row.rect = {{glyphs.front().pos.x, 0}, {glyphs.back().right(), 0}};
  row.section = glyphs.front().section;
  row.glyphs = std::move(glyphs);
  return row;
}

Row empty_row(const PendingParagraph& paragraph, float x, float height) {
  Row row;
  row.rect = {{x, 0}, {x, height}};
  row.section = paragraph.section;
  return row;
}

class RowBreaker {
 public:
  RowBreaker(const TextJob& job, const PendingParagraph& paragraph, Galley& galley)
      : job_(job), paragraph_(paragraph), glyphs_(paragraph.glyphs), galley_(galley), candidates_(job, glyphs_) {}

  void run() {
    double indentation = exact_place(glyphs_[0], galley_.pixels_per_point);
    for (size_t i = 0; i < glyphs_.size(); ++i) {
      if (is_full()) return;
      if (overflows(i)) {
        if (indentation > 0 && !candidates_.has_good(job_.break_anywhere)) {
          // The first word doesn't fit into the rest of the row.
          galley_.rows.push_back(empty_row(paragraph_, float(indentation), 0));
          row_x_ += indentation;
          indentation = 0;
        } else if (const auto last = find_end()) {
          end_row(*last + 1);
          candidates_.forget_until(*last);
        }
      }
      candidates_.add(i);
    }
    if (begin_ < glyphs_.size() && !is_full()) end_row(glyphs_.size());
  }

 private:
  bool is_full() {
    const bool is_full = galley_.rows.size() >= job_.max_rows;
    galley_.elided |= is_full;
    return is_full;
  }

  // A single space at the end of a row may hang over the edge; otherwise the next row would begin with it. That also
  // holds if the space is all that a text adds to a row begun by another one.
  bool overflows(size_t i) const {
    const bool is_behind_word = i > begin_ ? !is_space(glyphs_[i - 1].character) : glyphs_[i].pos.x > row_x_;
    const bool hangs = !job_.break_anywhere && is_space(glyphs_[i].character) && is_behind_word;
    return !hangs && glyphs_[i].right() - float(row_x_) > wrap_width(job_);
  }

  std::optional<size_t> find_end() const {
    constexpr size_t NEAR = 10;  // letters
    const auto latest = candidates_.best(job_.break_anywhere), phrase = candidates_.phrase_end();
    const bool has_room = job_.max_rows == TextJob().max_rows;  // else the rows should show as much text as possible
    if (job_.fills_rows || job_.break_anywhere || !has_room || !phrase || *latest - *phrase > NEAR) return latest;
    const bool is_too_short = glyphs_[*phrase].right() - float(row_x_) < wrap_width(job_) / 3;
    return is_too_short ? latest : phrase;
  }

  void end_row(size_t end) {
    std::vector<PlacedGlyph> glyphs(glyphs_.begin() + ptrdiff_t(begin_), glyphs_.begin() + ptrdiff_t(end));
    if (row_x_ > 0) move_to_edge(glyphs);
    galley_.rows.push_back(make_row(std::move(glyphs), paragraph_.begins_at_right));
    toolkit::Rect& rect = galley_.rows.back().rect;
    if (is_space(glyphs_[end - 1].character)) rect.max.x = std::max(rect.min.x, std::min(rect.max.x, wrap_width(job_)));
    begin_ = end;
    if (end < glyphs_.size()) row_x_ = exact_place(glyphs_[end], galley_.pixels_per_point);
  }

  // All rows begin at the same place, even if their first letter was between two pixels in the unbroken line.
  void move_to_edge(std::span<PlacedGlyph> row) const {
    const float ppp = galley_.pixels_per_point;
    for (PlacedGlyph& glyph : row) {
      const double x = exact_place(glyph, ppp) - row_x_;
      if (job_.sections[glyph.section].format.room > 0)
        glyph.pos.x = float(x);
      else
        snap_to_thirds(glyph, x, ppp);
    }
  }

  const TextJob& job_;
  const PendingParagraph& paragraph_;
  const std::vector<PlacedGlyph>& glyphs_;
  Galley& galley_;
  BreakCandidates candidates_;
  size_t begin_ = 0;  // of the row
  double row_x_ = 0;
};

}

float wrap_width(const TextJob& job) {
  return job.max_width + (job.round ? 0.5f : 0);
}

void break_into_rows(const TextJob& job, std::vector<PendingParagraph> paragraphs, Galley& galley) {
  for (PendingParagraph& paragraph : paragraphs) {
    if (galley.rows.size() >= job.max_rows) {
      galley.elided = true;
      return;
    }
    if (paragraph.glyphs.empty())
      galley.rows.push_back(empty_row(paragraph, float(paragraph.pen), paragraph.empty_height));
    else if (paragraph.glyphs.back().right() <= wrap_width(job))
      galley.rows.push_back(make_row(std::move(paragraph.glyphs), paragraph.begins_at_right));
    else
      RowBreaker(job, paragraph, galley).run();
    galley.rows.back().ends_with_newline = &paragraph != &paragraphs.back();
  }
}

}
