/*
 * Answers each question about a cursor by copying the text around it into a window, which an ICU
 * iterator searches for boundaries. Places in the window are turned back into places in the whole
 * text. Iterators are shared within a thread, so only one search of a kind may be under way at a
 * time. Where no boundary is found, the edge of the window is the answer.
 */
#include "base/text/boundaries.h"

#include <algorithm>
#include <memory>
#include <string>

#include <unicode/ubrk.h>
#include <unicode/uscript.h>
#include <unicode/utext.h>
#include <unicode/utf8.h>

namespace text {

namespace {

// Only this many bytes around the cursor are examined, so that it also moves quickly in a text of a megabyte.
constexpr size_t NEIGHBOURHOOD = 512;

// Bytes of the form 10xxxxxx continue a UTF-8 character and never start one.
bool is_inside_character(char byte) {
  return (uint8_t(byte) & 0xC0) == 0x80;
}

class Boundaries {
 public:
  Boundaries(UBreakIteratorType type, std::string_view text, size_t at) {
    // Both edges are moved outwards to the start of a character, so that the window holds no
    // halves. For a place of 500000 in a long ASCII text it runs from 499488 to 500512.
    begin_ = at > NEIGHBOURHOOD ? at - NEIGHBOURHOOD : 0;
    while (begin_ > 0 && is_inside_character(text[begin_])) --begin_;
    end_ = std::min(text.size(), at + NEIGHBOURHOOD);
    while (end_ < text.size() && is_inside_character(text[end_])) ++end_;
    at_ = int32_t(at - begin_);
    // "@dan" is one word, but some versions of ICU split it. No version splits "adan".
    near_ = text.substr(begin_, end_ - begin_);
    // One byte replaces one byte, so places in the copy still match those in the text.
    std::ranges::replace(near_, '@', 'a');

    // The iterator may still be set to the window of an earlier search, so it must get this text
    // before it is asked anything.
    iterator_ = shared(type);
    UErrorCode error = U_ZERO_ERROR;
    utext_openUTF8(&window_, near_.data(), int64_t(near_.size()), &error);
    if (iterator_) ubrk_setUText(iterator_, &window_, &error);
    // Without an iterator the methods below answer with the edges of the window, and no piece
    // counts as a word.
    if (U_FAILURE(error)) iterator_ = nullptr;
  }
  ~Boundaries() { utext_close(&window_); }

  size_t after() { return place(iterator_ ? ubrk_following(iterator_, at_) : UBRK_DONE, end_); }
  // When the place is no boundary, ubrk_isBoundary has already moved the iterator to the next one,
  // which ubrk_current then reads. Either way ends_word() afterwards speaks of the piece that ends
  // at the result.
  size_t here_or_after() {
    const bool is_here = iterator_ && ubrk_isBoundary(iterator_, at_);
    return is_here ? begin_ + size_t(at_) : place(iterator_ ? ubrk_current(iterator_) : UBRK_DONE, end_);
  }
  size_t before() { return place(iterator_ ? ubrk_preceding(iterator_, at_) : UBRK_DONE, begin_); }
  size_t next() { return place(iterator_ ? ubrk_next(iterator_) : UBRK_DONE, end_); }
  size_t previous() { return place(iterator_ ? ubrk_previous(iterator_) : UBRK_DONE, begin_); }

  // Whether the piece of text that ends at the boundary found last is a word.
  bool ends_word() const { return iterator_ && ubrk_getRuleStatus(iterator_) >= UBRK_WORD_NONE_LIMIT; }
  size_t begin() const { return begin_; }
  size_t end() const { return end_; }

 private:
  // Opened once for each thread, since opening costs a thousand times more than a question.
  static UBreakIterator* shared(UBreakIteratorType type) {
    struct Close {
      void operator()(UBreakIterator* iterator) const { ubrk_close(iterator); }
    };
    // Indexed by type, so there is only room for UBRK_CHARACTER and UBRK_WORD.
    thread_local std::unique_ptr<UBreakIterator, Close> iterators[UBRK_WORD + 1];
    UErrorCode error = U_ZERO_ERROR;
    auto& iterator = iterators[type];
    if (!iterator) iterator.reset(ubrk_open(type, "en", nullptr, 0, &error));
    return iterator.get();
  }
  size_t place(int32_t found, size_t otherwise) const {
    return found == UBRK_DONE ? otherwise : begin_ + size_t(found);
  }

  std::string near_;
  UText window_ = UTEXT_INITIALIZER;
  UBreakIterator* iterator_;
  size_t begin_, end_;
  int32_t at_;
};

}

// Takes the last code point of the character before the cursor and looks at its script. In "ครั"
// the last character covers bytes 3 to 9 and its vowel sign 6 to 9. The sign is Thai, so the
// result is 6. A skin tone is a common sign, so there the whole emoji goes.
size_t typed_before(std::string_view text, size_t at) {
  const size_t whole = character_before(text, at);
  const auto* bytes = reinterpret_cast<const uint8_t*>(text.data());
  auto last = int32_t(std::min(at, text.size()) - whole);
  UChar32 sign = 0;
  // With nothing before the cursor, the sign stays U+0000, which counts as common, and the result
  // is 0.
  if (last > 0) U8_PREV(bytes + whole, 0, last, sign);
  // Accents belong to several scripts. They were typed together with their letter.
  constexpr UScriptCode IN_ONE_GO[]{USCRIPT_COMMON,   USCRIPT_INHERITED, USCRIPT_LATIN, USCRIPT_GREEK,
                                    USCRIPT_CYRILLIC, USCRIPT_HANGUL,    USCRIPT_HAN};
  const auto has = [sign](UScriptCode script) { return uscript_hasScript(sign, script); };
  return std::ranges::any_of(IN_ONE_GO, has) ? whole : whole + size_t(last);
}

size_t character_after(std::string_view text, size_t at) {
  return at >= text.size() ? text.size() : Boundaries(UBRK_CHARACTER, text, at).after();
}

size_t character_before(std::string_view text, size_t at) {
  return at == 0 ? 0 : Boundaries(UBRK_CHARACTER, text, std::min(at, text.size())).before();
}

// Steps over gaps and punctuation until a boundary ends a word. Without one the search stops at
// the end of the window, not of the text.
size_t word_end_after(std::string_view text, size_t at) {
  if (at >= text.size()) return text.size();
  Boundaries words(UBRK_WORD, text, at);
  size_t found = words.after();
  while (found < words.end() && !words.ends_word()) found = words.next();
  return found;
}

size_t word_start_before(std::string_view text, size_t at) {
  if (at == 0) return 0;
  Boundaries words(UBRK_WORD, text, std::min(at, text.size()));
  // Starts at the end of the piece that the cursor is in, since ends_word() judges the piece
  // before a boundary. In "Hello,  wörld 42 ..." from 15, the gap that ends at 15 is no word, the
  // piece that ends at 14 is one, and its start 8 is the result.
  size_t found = words.here_or_after();
  for (bool was_word = false; !was_word && found > words.begin();) {
    was_word = words.ends_word();
    found = words.previous();
  }
  return found;
}

std::pair<size_t, size_t> word_at(std::string_view text, size_t at) {
  if (text.empty()) return {};
  at = std::min(at, text.size());
  // The beginning is searched backwards from the end, not from the cursor, so a cursor at the
  // first letter of a word still gets that word. At the end of the text the last piece is taken.
  const size_t end = at == text.size() ? at : Boundaries(UBRK_WORD, text, at).after();
  return {Boundaries(UBRK_WORD, text, end).before(), end};
}

}
