/*
 * Replaces stretches of a field's text with the names that a listener should hear, and maps places
 * between the two versions. put_names() rewrites the content and records each name's span in both
 * texts; the caret, the anchor and the lines are then carried over with these records.
 * written_span() uses the same records for the way back.
 */
#include "platform/screen_reader/names_in_text.h"

#include <algorithm>

#include "base/text/characters.h"
#include "platform/screen_reader/text_units.h"

namespace screen_reader {
namespace {

using Name = FieldText::Name;

// Converts a place in the written text to one in the heard text, or back. A place within a name becomes one of its
// ends.
size_t carried(const std::vector<Name>& names, size_t place, Span Name::* from, Span Name::* to, bool to_end) {
  // The last name that begins before `place` decides the shift. If a name is written at 2 to 3 and
  // heard at 2 to 7, written place 4 becomes 7 + 4 - 3 = 8, while place 2 stays.
  size_t carried = place;
  for (const Name& name : names) {
    const Span &here = name.*from, &there = name.*to;
    if (place <= here.begin) break;
    carried = place >= here.end ? there.end + place - here.end : to_end ? there.end : there.begin;
  }
  return carried;
}

// The letters of a name share the space of the written letters evenly.
void put_names(Line& line, const std::vector<Name>& names) {
  // Without exactly one letter box per place, the boxes stay as they are and only the line's ends
  // are carried.
  const bool knows_letters = line.letters.size() == line.end - line.begin;
  // Goes backwards, so that replacing letters doesn't shift the indices of the names still to
  // come.
  for (auto name = names.rbegin(); knows_letters && name != names.rend(); ++name) {
    const size_t begin = std::clamp(name->written.begin, line.begin, line.end) - line.begin;
    const size_t end = std::clamp(name->written.end, line.begin, line.end) - line.begin;
    if (begin == end) continue;
    const auto first = line.letters.begin() + ptrdiff_t(begin), last = line.letters.begin() + ptrdiff_t(end);
    const int left = std::min_element(first, last, [](auto& a, auto& b) { return a.left < b.left; })->left;
    const int right = std::max_element(first, last, [](auto& a, auto& b) { return a.right < b.right; })->right;
    // A name that wraps belongs wholly to the line where it begins; later lines lose their part of
    // its letters. Carrying both ends of a line to the name's end, below, agrees with this.
    const bool begins_here = name->written.begin >= line.begin;
    const int count = begins_here ? int(name->heard.end - name->heard.begin) : 0;
    std::vector<Line::Letter> letters;
    // Three letters between 10 and 40 get 10 to 20, 20 to 30 and 30 to 40.
    for (int i = 0; i < count; ++i)
      letters.push_back({left + (right - left) * i / count, left + (right - left) * (i + 1) / count});
    line.letters.insert(line.letters.erase(first, last), letters.begin(), letters.end());
  }
  line.begin = carried(names, line.begin, &Name::written, &Name::heard, true);
  line.end = carried(names, line.end, &Name::written, &Name::heard, true);
}

}

// `shown` must be in ascending order without overlaps, because the unsigned differences from
// `done` would wrap otherwise.
void put_names(FieldText& field, std::span<const ShownName> shown) {
  std::string heard;
  size_t done = 0, length = 0;
  std::string_view rest = field.content;
  for (const auto& [letters, name] : shown) {
    const std::string_view before = part_of(rest, {0, letters.begin - done});
    // `length` counts the heard text so far. After a name written at 2 to 3 and heard at 2 to 7,
    // one written at 5 begins at 7 + 5 - 3 = 9.
    const size_t begin = length + letters.begin - done;
    length = begin + text::length(name);
    field.names.push_back({.heard = {begin, length}, .written = letters});
    heard.append(before).append(name);
    rest.remove_prefix(before.size());
    rest.remove_prefix(part_of(rest, {0, letters.end - letters.begin}).size());
    done = letters.end;
  }
  field.content = heard.append(rest);
  field.anchor = carried(field.names, field.anchor, &Name::written, &Name::heard, false);
  field.caret = carried(field.names, field.caret, &Name::written, &Name::heard, false);
  for (Line& line : field.lines) put_names(line, field.names);
}

// A range that touches the inside of a name grows to the whole name, while an empty one stays
// empty at its beginning. With a name heard at 2 to 7 and written at 2 to 3, heard 4 to 5 gives 2
// to 3, and heard 4 to 4 gives 2 to 2.
Span written_span(const FieldText& text, Span heard) {
  const bool is_place = heard.begin == heard.end;
  return {carried(text.names, heard.begin, &Name::heard, &Name::written, false),
          carried(text.names, heard.end, &Name::heard, &Name::written, !is_place)};
}

}
