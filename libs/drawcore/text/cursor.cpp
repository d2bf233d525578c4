/*
 * Converts between points in a laid-out text, character indices, and places given by row and
 * column or by paragraph and offset. A `Row` turns x into a column and back; `Galley` walks its
 * rows from the top and adds up their lengths to reach the other forms. A newline is no glyph but
 * counts as one character. Where a row merely wraps, its end and the next row's start are the same
 * index, and `prefer_next_row` decides between them.
 */
#include <algorithm>
#include <cmath>
#include <span>

#include "drawcore/text/galley.h"

namespace drawcore::text {
namespace {

bool is_right_to_left(const PlacedGlyph& glyph) {
  // Odd levels run right to left in the Unicode bidirectional algorithm.
  return glyph.bidi_level & 1;
}

size_t length_with_newline(const Row& row) {
  return row.glyphs.size() + row.ends_with_newline;
}

toolkit::Rect caret(const Row& row, size_t column) {
  const float x = row.caret_x(column);
  return {{x, row.rect.min.y}, {x, row.rect.max.y}};
}

}

// Without `right_to_left`, the middles of the glyphs must ascend, as a binary search counts those
// at or left of x. With two glyphs 10 wide at 0 and 10, x = 12 gives column 1 and x = 15 gives
// column 2.
size_t Row::column_at_x(float x) const {
  if (!right_to_left) {
    const auto after = std::ranges::partition_point(
        glyphs, [x](const PlacedGlyph& glyph) { return x >= glyph.pos.x + glyph.advance / 2; });
    return size_t(after - glyphs.begin());
  }
  // Here neighbours in the text may stand elsewhere on the screen, so the glyphs are searched one
  // by one for the nearest.
  size_t nearest = glyphs.size();
  float smallest = std::numeric_limits<float>::infinity();
  for (size_t i = 0; i < glyphs.size(); ++i) {
    const PlacedGlyph& glyph = glyphs[i];
    const float distance = std::max({0.f, x - (glyph.pos.x + glyph.advance), glyph.pos.x - x});
    // Glyphs without width, such as marks, can't be aimed at. If none has a width, `nearest` keeps
    // its start value and the result is column 0.
    if (glyph.advance > 0 && distance < smallest) {
      smallest = distance;
      nearest = i;
    }
  }
  if (nearest == glyphs.size()) return 0;
  const PlacedGlyph& glyph = glyphs[nearest];
  const bool left_half = x < glyph.pos.x + glyph.advance / 2;
  // A letter begins at its left side, or at its right side if it runs right to left. A point in
  // the beginning half means the column before the letter, otherwise the one after.
  if (left_half != is_right_to_left(glyph)) return nearest;
  // Marks without width stay with their letter, so the caret doesn't land between them.
  size_t next = nearest + 1;
  while (next < glyphs.size() && glyphs[next].advance == 0) ++next;
  return next;
}

float Row::caret_x(size_t column) const {
  if (column < glyphs.size()) {
    const PlacedGlyph& glyph = glyphs[column];
    return glyph.pos.x + (is_right_to_left(glyph) ? glyph.advance : 0);
  }
  if (!right_to_left) return rect.max.x;
  const PlacedGlyph& last = glyphs.back();
  // The end of the row lies behind the last glyph in that glyph's own direction, so it may be on
  // the left of it.
  return is_right_to_left(last) ? last.pos.x : begins_at_right ? last.right() : rect.max.x;
}

void Row::add_boxes(size_t from, size_t to, toolkit::Vec2 offset, std::vector<toolkit::Rect>& boxes) const {
  constexpr float SEAM = 2;  // the largest gap that rounding to whole pixels leaves between letters
  const auto touches = [](const toolkit::Rect& a, const toolkit::Rect& b) {
    return a.min.x <= b.max.x + SEAM && b.min.x <= a.max.x + SEAM;
  };
  // Boxes that were in the vector before this call belong to the caller and are neither joined nor
  // moved.
  const size_t first = boxes.size();
  for (size_t i = from; i < std::min(to, glyphs.size()); ++i) {
    const PlacedGlyph& glyph = glyphs[i];
    if (glyph.advance <= 0) continue;
    // There may be gaps between letters, so each box reaches to the next letter.
    const bool has_next = !right_to_left && i + 1 < glyphs.size();
    // The next glyph's place counts just where the text runs left to right throughout. The maximum
    // keeps a box from shrinking when the next glyph overlaps it.
    const float right = std::max(glyph.right(), has_next ? glyphs[i + 1].pos.x : glyph.right());
    const toolkit::Rect box = toolkit::Rect{{glyph.pos.x, rect.min.y}, {right, rect.max.y}}.moved(offset);
    if (boxes.size() > first && touches(boxes.back(), box))
      boxes.back() = boxes.back().united(box);
    else
      boxes.push_back(box);
  }
  // A word that runs the other way begins with a box of its own, which only later touches the others. Join those.
  const auto own = std::span(boxes).subspan(first);
  // With no new boxes, the resize at the end would add an empty one.
  if (own.size() < 2) return;
  std::ranges::sort(own, {}, [](const toolkit::Rect& box) { return box.min.x; });
  // Joins in place, where `last` is the box still growing. Sorted boxes from 0 to 10, 11 to 20 and
  // 30 to 40 become 0 to 20 and 30 to 40, since a gap of 1 is within the seam and one of 10 isn't.
  size_t last = first;
  for (size_t i = first + 1; i < boxes.size(); ++i) {
    if (touches(boxes[last], boxes[i]))
      boxes[last] = boxes[last].united(boxes[i]);
    else
      boxes[++last] = boxes[i];
  }
  boxes.resize(last + 1);
}

TextCursor Galley::cursor_from_pos(toolkit::Vec2 pos) const {
  if (rows.empty() || pos.y < rows.front().rect.min.y) return {};
  if (pos.y > rows.back().rect.max.y) return end_cursor();
  const auto distance = [&](const Row& row) {
    // -1 is below every distance, so a row that holds the point wins. On an edge that two rows
    // share, both return it and the upper row is taken.
    if (row.rect.min.y <= pos.y && pos.y <= row.rect.max.y) return -1.f;
    return std::min(std::abs(row.rect.min.y - pos.y), std::abs(row.rect.max.y - pos.y));
  };
  const auto row = std::ranges::min_element(rows, {}, distance);
  return cursor_at_row_pos(size_t(row - rows.begin()), row->column_at_x(pos.x));
}

TextCursor Galley::end_cursor() const {
  if (rows.empty()) return {};
  TextCursor end{.prefer_next_row = true, .row = rows.size() - 1, .paragraph_prefers_next_row = true};
  // For the rows "ab" with a newline and "cd", the first pass gives index 3, offset 0 and
  // paragraph 1, the second index 5, column 2 and offset 2.
  for (const Row& row : rows) {
    end.column = length_with_newline(row);
    end.index += end.column;
    end.offset = row.ends_with_newline ? 0 : end.offset + end.column;
    end.paragraph += row.ends_with_newline;
  }
  return end;
}

TextCursor Galley::cursor_at_char(size_t index, bool prefer_next_row) const {
  TextCursor cursor{.prefer_next_row = prefer_next_row, .paragraph_prefers_next_row = prefer_next_row};
  size_t start = 0, paragraph_start = 0;
  for (size_t i = 0; i < rows.size(); ++i) {
    const Row& row = rows[i];
    const size_t end = start + row.glyphs.size();
    // With "abc" wrapped before "de", index 3 is row 0, column 3, or row 1, column 0 if the next
    // row is preferred. After a newline there is no such choice, since the next row begins one
    // index later.
    const bool belongs_to_next = prefer_next_row && index == end && !row.ends_with_newline && i + 1 < rows.size();
    if (index <= end && !belongs_to_next) {
      cursor.index = index;
      cursor.row = i;
      cursor.column = index - start;
      cursor.offset = index - paragraph_start;
      return cursor;
    }
    start = end + row.ends_with_newline;
    if (row.ends_with_newline) {
      ++cursor.paragraph;
      paragraph_start = start;
    }
  }
  // An index past the text is held to its end, but the caller's preference remains.
  cursor = end_cursor();
  cursor.prefer_next_row = cursor.paragraph_prefers_next_row = prefer_next_row;
  return cursor;
}

TextCursor Galley::cursor_at_row_pos(size_t row, size_t column) const {
  if (row >= rows.size()) return end_cursor();
  const Row& target = rows[row];
  // At the row's end the next row must not be preferred, or the caret would jump down from the row
  // that was asked for.
  const bool before_end = column < target.glyphs.size();
  TextCursor cursor{
      .prefer_next_row = before_end, .row = row, .column = column, .paragraph_prefers_next_row = before_end};
  for (const Row& earlier : std::span(rows).first(row)) {
    cursor.index += length_with_newline(earlier);
    cursor.offset = earlier.ends_with_newline ? 0 : cursor.offset + earlier.glyphs.size();
    cursor.paragraph += earlier.ends_with_newline;
  }
  const size_t inside = std::min(column, target.glyphs.size());
  cursor.index += inside;
  // A column past the glyphs is kept in the offset if the paragraph ends here: column 9 in a first
  // row "ab" gives offset 9 but index 2. In a wrapped row the surplus would already mean a place
  // in the next one.
  cursor.offset += target.ends_with_newline ? column : inside;
  return cursor;
}

TextCursor Galley::cursor_at_paragraph_pos(size_t paragraph, size_t offset, bool prefer_next_row) const {
  TextCursor cursor{.prefer_next_row = prefer_next_row,
                    .paragraph = paragraph,
                    .offset = offset,
                    .paragraph_prefers_next_row = prefer_next_row};
  size_t at_paragraph = 0, start = 0;
  for (size_t i = 0; i < rows.size(); ++i) {
    const Row& row = rows[i];
    const size_t end = start + row.glyphs.size();
    // `start` and `end` count from the paragraph's beginning. An offset beyond a paragraph that a
    // newline ends is accepted in its last row, and the index stops before the newline.
    if (at_paragraph == paragraph && offset >= start && (offset <= end || row.ends_with_newline)) {
      const bool belongs_to_next = prefer_next_row && offset >= end && !row.ends_with_newline && i + 1 < rows.size();
      if (!belongs_to_next) {
        cursor.row = i;
        cursor.column = offset - start;
        cursor.index += std::min(cursor.column, row.glyphs.size());
        return cursor;
      }
    }
    cursor.index += length_with_newline(row);
    start = row.ends_with_newline ? 0 : end;
    at_paragraph += row.ends_with_newline;
  }
  // No row matched, so the cursor goes to the last one. By now `index` is the length of the whole
  // text, while paragraph and offset stay as given.
  if (!rows.empty()) {
    cursor.row = rows.size() - 1;
    cursor.column = length_with_newline(rows.back());
  }
  return cursor;
}

toolkit::Rect Galley::caret_rect(const TextCursor& cursor) const {
  if (rows.empty()) return {};
  // Looks the place up by paragraph and offset and ignores the cursor's row and column, so a
  // cursor from a layout with other line breaks still finds its letter.
  const TextCursor found = cursor_at_paragraph_pos(cursor.paragraph, cursor.offset, cursor.paragraph_prefers_next_row);
  return caret(rows[found.row], found.column);
}

toolkit::Rect Galley::caret_rect_at_char(size_t index, bool prefer_next_row) const {
  return caret_rect(cursor_at_char(index, prefer_next_row));
}

}
