#include "toolkit/laid_out_text.h"

#include <algorithm>
#include <cmath>

#include "toolkit/text_editor.h"

namespace toolkit {

namespace {

using drawcore::text::Row;

constexpr size_t WHOLE = 16 * 1024;  // a text of so many bytes is laid out at once, in about two milliseconds
constexpr size_t PIECE = 4 * 1024;

// Where the piece that begins at `begin` ends: after a line, or else after a word.
size_t end_of_piece(std::string_view text, size_t begin, bool one_line) {
  if (text.size() - begin <= PIECE) return text.size();
  const std::string_view piece = text.substr(begin, PIECE);
  if (const size_t line = piece.rfind('\n'); line != std::string_view::npos && !one_line) return begin + line;
  if (const size_t space = piece.rfind(' '); space != std::string_view::npos) return begin + space + 1;
  size_t end = begin + PIECE;
  while ((uint8_t(text[end]) & 0xC0) == 0x80) --end;
  return end;
}

}

LaidOutText::LaidOutText(std::string_view text, bool one_line, Vec2 letter, float wrap_width, Maker make, Sizes& known)
    : text_(text), one_line_(one_line), make_(std::move(make)), pieces_(known) {
  if (text.size() <= WHOLE) {
    pieces_ = {{.end = text.size(), .count = character_of(text, text.size())}};
    lay_out(pieces_.front());
    return;
  }
  for (size_t i = 0, begin = 0, first = 0; begin < text.size() || i == 0; ++i) {
    const size_t end = end_of_piece(text, begin, one_line);
    if (i == pieces_.size()) pieces_.emplace_back();
    Piece& piece = pieces_[i];
    piece.galley = nullptr;
    const size_t count = character_of(text.substr(begin, end - begin), end - begin);
    if (piece.begin != begin || piece.end != end || piece.count != count || piece.size == Vec2{}) {
      const float length = float(count) * letter.x;
      piece.size = one_line ? Vec2{length, letter.y} : Vec2{wrap_width, std::ceil(length / wrap_width) * letter.y};
    }
    piece.begin = begin;
    piece.end = end;
    piece.first = first;
    piece.count = count;
    piece.breaks = !one_line && end < text.size() && text[end] == '\n';
    begin = end + piece.breaks;
    first += count + piece.breaks;
    if (begin >= text.size()) {
      pieces_.resize(i + 1);
      // After a line break at the end, there is another line without letters.
      if (piece.breaks) pieces_.push_back({.begin = begin, .end = begin, .first = first, .size = {0, letter.y}});
      break;
    }
  }
  stack();
}

void LaidOutText::stack() {
  Vec2 pos;
  for (Piece& piece : pieces_) {
    piece.pos = pos;
    (one_line_ ? pos.x : pos.y) += one_line_ ? piece.size.x : piece.size.y;
  }
}

void LaidOutText::lay_out(Piece& piece) {
  if (piece.galley) return;
  piece.galley = make_(text_.substr(piece.begin, piece.end - piece.begin));
  const Vec2 size = piece.galley->rect.size();
  if (size == piece.size) return;
  piece.size = size;
  stack();
}

Rect LaidOutText::rect() const {
  const float left = pieces_.front().galley ? pieces_.front().galley->rect.min.x : 0;
  Vec2 size;
  for (const Piece& piece : pieces_) {
    size.x = one_line_ ? size.x + piece.size.x : std::max(size.x, piece.size.x);
    size.y = one_line_ ? std::max(size.y, piece.size.y) : size.y + piece.size.y;
  }
  return Rect::from_size({left, 0}, size);
}

const LaidOutText::Piece& LaidOutText::piece_at(size_t character) {
  const auto after = std::ranges::upper_bound(pieces_, character, {}, &Piece::first);
  Piece& piece = after == pieces_.begin() ? *after : *std::prev(after);
  lay_out(piece);
  return piece;
}

Rect LaidOutText::caret(size_t character, bool at_end) {
  const Piece& piece = piece_at(character);
  return piece.galley->caret_rect_at_char(character - piece.first, !at_end).moved(piece.pos);
}

size_t LaidOutText::character_at(Vec2 pos, bool* at_end) {
  const auto begin = [this](const Piece& piece) { return one_line_ ? piece.pos.x : piece.pos.y; };
  const auto after = std::ranges::upper_bound(pieces_, one_line_ ? pos.x : pos.y, {}, begin);
  Piece& piece = after == pieces_.begin() ? *after : *std::prev(after);
  lay_out(piece);
  const auto cursor = piece.galley->cursor_from_pos(pos - piece.pos);
  if (at_end) *at_end = !cursor.prefer_next_row;
  return piece.first + std::min(cursor.index, piece.count);
}

CursorRange LaidOutText::row_at(size_t character, bool at_end) {
  const Piece& piece = piece_at(character);
  const auto cursor = piece.galley->cursor_at_char(character - piece.first, !at_end);
  const size_t begin = character - std::min(cursor.column, character - piece.first);
  return {begin, begin + piece.galley->rows[cursor.row].glyphs.size()};
}

std::vector<LetterSides> LaidOutText::letters(CursorRange row) {
  const Piece& piece = piece_at(row.anchor);
  const auto& glyphs = piece.galley->rows[piece.galley->cursor_at_char(row.anchor - piece.first, true).row].glyphs;
  std::vector<LetterSides> sides;
  sides.reserve(glyphs.size());
  for (const auto& glyph : glyphs)
    sides.push_back({piece.pos.x + glyph.pos.x, piece.pos.x + glyph.pos.x + glyph.advance});
  return sides;
}

std::optional<size_t> LaidOutText::beside_in_mixed_row(size_t character, bool to_right) {
  const Piece& piece = piece_at(character);
  const auto cursor = piece.galley->cursor_at_char(character - piece.first, true);
  const Row& row = piece.galley->rows[cursor.row];
  if (std::ranges::none_of(row.glyphs, [](const auto& glyph) { return glyph.bidi_level & 1; })) return {};

  // Finds the nearest place on that side. Marks and the later parts of an emoji have no width, so they aren't places.
  const float here = row.caret_x(cursor.column);
  std::optional<size_t> nearest;
  float smallest = std::numeric_limits<float>::infinity();
  for (size_t column = 0; column <= row.glyphs.size(); ++column) {
    if (column < row.glyphs.size() && row.glyphs[column].advance <= 0) continue;
    const float distance = (row.caret_x(column) - here) * (to_right ? 1 : -1);
    if (distance <= 0.01f || distance >= smallest) continue;
    smallest = distance;
    nearest = column;
  }
  const size_t begin = character - cursor.column;
  if (nearest) return begin + *nearest;
  // At the row's edge, the cursor moves on or back in the order of the text.
  const size_t end = begin + row.glyphs.size();
  const bool is_written_leftwards = row.caret_x(0) > row.caret_x(row.glyphs.size());
  return to_right != is_written_leftwards ? end + row.ends_with_newline : begin - std::min<size_t>(begin, 1);
}

void LaidOutText::paint(Painter& painter, Vec2 origin, Colour colour) {
  const Rect visible = painter.clip().moved(-origin);
  for (size_t i = 0; i < pieces_.size(); ++i) {
    Piece& piece = pieces_[i];
    if (pieces_.size() > 1 && !Rect::from_size(piece.pos, piece.size).grown(1).intersects(visible)) continue;
    lay_out(piece);
    painter.galley(origin + piece.pos, piece.galley, colour);
  }
}

std::vector<Rect> LaidOutText::boxes(CursorRange range, const Rect& visible) {
  constexpr float LINE_BREAK = 4;  // the width that shows a selected line break
  const auto [from, to] = std::minmax({range.anchor, range.cursor});
  std::vector<Rect> boxes;
  for (size_t i = 0; i < pieces_.size(); ++i) {
    Piece& piece = pieces_[i];
    if (piece.first > to || piece.first + piece.count + piece.breaks < from) continue;
    if (pieces_.size() > 1 && !Rect::from_size(piece.pos, piece.size).intersects(visible)) continue;
    lay_out(piece);
    size_t begin = piece.first;
    for (size_t r = 0; r < piece.galley->rows.size(); ++r) {
      const Row& row = piece.galley->rows[r];
      const size_t end = begin + row.glyphs.size();
      const bool is_last = r + 1 == piece.galley->rows.size();
      const bool breaks = row.ends_with_newline || (is_last && piece.breaks);
      if (from < end && to > begin)
        row.add_boxes(from > begin ? from - begin : 0, std::min(to, end) - begin, piece.pos, boxes);
      if (breaks && from <= end && to > end)
        boxes.push_back(
            Rect::from_size({row.begins_at_right ? row.rect.min.x - LINE_BREAK : row.rect.max.x, row.rect.min.y},
                            {LINE_BREAK, row.rect.height()})
                .moved(piece.pos));
      begin = end + breaks;
    }
  }
  return boxes;
}

}
