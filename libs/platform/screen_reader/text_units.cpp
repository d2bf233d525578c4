/*
 * Finds words, sentences, lines and paragraphs in UTF-8 text and converts between places in it and
 * pixels. Places outside are counted in characters, while the searches work on bytes; unit_at()
 * converts on the way in and back on the way out. Each conversion scans the text, so its cost
 * grows with the length. box_of() and place_at() both rely on line_around() for a line with one
 * pair of edges per letter. No state is kept between calls.
 */
#include "platform/screen_reader/text_units.h"

#include <algorithm>
#include <span>

#include "base/text/boundaries.h"
#include "base/text/characters.h"
#include "base/text/utf8.h"

namespace screen_reader {
namespace {

bool begins_character(char byte) {
  // Bytes of the form 10xxxxxx continue a character: of the two bytes of "é", C3 and A9, only C3
  // counts.
  return (uint8_t(byte) & 0xC0) != 0x80;
}

size_t byte_of(std::string_view text, size_t character) {
  size_t at = 0;
  // The count goes down only at the first byte of a character. In "aéb", character 2 is at byte 3;
  // a place beyond the end gives the size of the text.
  for (; at < text.size(); ++at)
    if (begins_character(text[at]) && character-- == 0) break;
  return at;
}

size_t character_of(std::string_view text, size_t byte) {
  return size_t(std::ranges::count_if(text.substr(0, byte), begins_character));
}

bool is_gap(std::string_view text) {
  // An empty string is no gap, as there is nothing to skip.
  return !text.empty() && text::trim(text).empty();
}

using Bytes = std::pair<size_t, size_t>;

Bytes word_at(std::string_view text, size_t at) {
  auto [begin, end] = text::word_at(text, at);
  // A word takes the gap after it, and a place in the gap belongs to the word before: in "one
  // two", places 1 and 3 both give {0, 4}. A gap at the start of the text stands alone.
  if (is_gap(text.substr(begin, end - begin))) {
    if (begin > 0) begin = text::word_at(text, begin - 1).first;
  } else if (end < text.size()) {
    const auto [gap, gap_end] = text::word_at(text, end);
    if (is_gap(text.substr(gap, gap_end - gap))) end = gap_end;
  }
  return {begin, end};
}

// Extends a word to the whole name, since the cursor can't be placed within a name.
Span with_whole_names(const FieldText& text, Span words) {
  for (const auto& [name, written] : text.names) {
    if (name.end <= words.begin || name.begin >= words.end) continue;
    words.begin = std::min(words.begin, name.begin);
    if (name.end <= words.end) continue;
    const size_t end = byte_of(text.content, name.end);
    // Names are measured in characters, so the end is converted to look at the byte behind it. A
    // name {4, 12} that the word {4, 9} touches gives {4, 13} if a space follows, else {4, 12}.
    words.end = name.end + (end < text.content.size() && is_gap(std::string_view(text.content).substr(end, 1)));
  }
  return words;
}

Bytes paragraph_at(std::string_view text, size_t at) {
  // The search starts before the place, so a newline belongs to the paragraph it ends: in
  // "ab\ncd", place 2 gives {0, 3} and place 3 gives {3, 5}. At 0, at - 1 would wrap round and
  // search the whole text.
  const size_t before = at > 0 ? text.rfind('\n', at - 1) : text.npos;
  const size_t after = text.find('\n', at);
  return {before == text.npos ? 0 : before + 1, after == text.npos ? text.size() : after + 1};
}

// A sentence ends with a full stop and the space after it, or with its paragraph.
Bytes sentence_at(std::string_view text, size_t at) {
  auto [begin, end] = paragraph_at(text, at);
  for (size_t i = begin; i + 1 < end; ++i) {
    if (!std::string_view(".!?").contains(text[i]) || text[i + 1] != ' ') continue;
    // In "Hi. Yo.", place 3 is still within {0, 4}, while place 4 moves the beginning on and gives
    // {4, 7}.
    if (i + 2 > at) return {begin, i + 2};
    begin = i + 2;
  }
  return {begin, end};
}

const Line* line_at(const FieldText& text, size_t place) {
  const Line* found = nullptr;
  for (const Line& line : text.lines)
    if (line.begin <= place) found = &line;
  return found;
}

// If no lines are known, the whole text counts as one.
Line line_around(const FieldText& text, const Box& whole, size_t place) {
  Line line{0, character_of(text.content, text.content.size()), whole};
  if (const Line* known = line_at(text, place)) line = *known;
  // Edges are usable only if there is one pair for each character; otherwise the width is shared
  // out. Three letters in 100 pixels get 0–33, 33–66 and 66–100, without gaps and up to the very
  // edge.
  if (line.letters.size() == line.end - line.begin) return line;
  const auto count = int(line.end - line.begin);
  line.letters.clear();
  for (int i = 0; i < count; ++i)
    line.letters.push_back({line.box.x + line.box.width * i / count, line.box.x + line.box.width * (i + 1) / count});
  return line;
}

}

std::string_view part_of(std::string_view text, Span span) {
  const size_t begin = byte_of(text, span.begin);
  // The result is a view into the given text. An end before the beginning counts as an empty span;
  // the difference would wrap round otherwise.
  return text.substr(begin, byte_of(text.substr(begin), std::max(span.begin, span.end) - span.begin));
}

Span unit_at(const FieldText& text, size_t place, Unit unit) {
  const std::string_view content = text.content;
  const size_t at = byte_of(content, place);
  if (unit == Unit::Character) return {place, place + (at < content.size())};
  if (unit == Unit::Line) {
    if (const Line* line = line_at(text, place)) {
      const bool is_last = line == &text.lines.back();
      // Reaches to where the next line begins, not to the line's own end, so that whatever
      // separates them is included.
      return {line->begin, is_last ? character_of(content, content.size()) : line[1].begin};
    }
    unit = Unit::Paragraph;
  }
  const auto [begin, end] = unit == Unit::Word       ? word_at(content, at)
                            : unit == Unit::Sentence ? sentence_at(content, at)
                                                     : paragraph_at(content, at);
  const size_t first = character_of(content, begin);
  const Span part{first, first + character_of(content.substr(begin), end - begin)};
  return unit == Unit::Word ? with_whole_names(text, part) : part;
}

Box box_of(const FieldText& text, const Box& whole, Span span) {
  const Line line = line_around(text, whole, span.begin);
  const auto letter_at = [&](size_t place) { return std::clamp(place, line.begin, line.end) - line.begin; };
  // Only the line in which the span begins is measured; what lies beyond its end is cut off.
  const size_t first = letter_at(span.begin), end = std::max(first, letter_at(span.end));
  Box box = line.box;
  if (first == end) {  // after the last letter
    if (!line.letters.empty()) box.x = line.letters.back().right;
    box.width = 0;
    return box;
  }
  const std::span part(line.letters.data() + first, end - first);
  // Letters are in the order of the text, which can run from right to left, so the first isn't
  // always the leftmost.
  box.x = std::ranges::min(part, {}, &Line::Letter::left).left;
  box.width = std::ranges::max(part, {}, &Line::Letter::right).right - box.x;
  return box;
}

size_t place_at(const FieldText& text, const Box& whole, int x, int y) {
  size_t begin = 0;
  // Takes the last line that starts at or above y; a point above all of them falls to the start of
  // the text.
  for (const Line& each : text.lines)
    if (each.box.y <= y) begin = each.begin;
  const Line line = line_around(text, whole, begin);
  const auto distance = [x](const Line::Letter& letter) {
    // Zero within a letter, whose right edge is exclusive: for 10–20, x = 5 is 5 away, 20 is 1
    // away and 25 is 6 away.
    return std::max({letter.left - x, x - letter.right + 1, 0});
  };
  const auto nearest = std::ranges::min_element(line.letters, {}, distance);
  // In a line without letters, nearest equals both begin() and end(), which gives the line's
  // beginning.
  return line.begin + size_t(nearest - line.letters.begin());
}

}
