/*
 * Underlines misspelled words in a text field that has already been laid out, and finds the
 * misspelled word at a position, for instance under the pointer. The spelling check counts in
 * bytes and the layout in characters, so both functions convert between the two.
 */
#include "ui/composer/spelling_marks.h"

#include <algorithm>
#include <cmath>

#include "toolkit/text_editor.h"
#include "ui/widgets/input_queries.h"

namespace ui::composer {
namespace {

using namespace toolkit;

constexpr Colour RED{240, 71, 71, 255};

void paint_zigzag(Painter& painter, float left, float right, float bottom) {
  constexpr float STEP = 2;
  std::vector<Vec2> points;
  // Every second point is higher: with `left` 0 and `bottom` 20 the line runs through (0, 19), (2,
  // 17), (4, 19).
  for (float x = left; x <= right; x += STEP) points.push_back({x, bottom - (points.size() % 2 == 0 ? 1.f : 3.f)});
  if (points.size() > 1) painter.polyline(std::move(points), {1, RED});
}

// False for a very long text: it is laid out in pieces, of which `field` has only some.
bool is_whole(const TextEdit::Output& field, std::string_view text) {
  return field.galley->job->text.size() == text.size();
}

// Everything that an input method is composing, otherwise the word at the cursor.
std::optional<spellcheck::Range> typed_range(const Ui& ui, const TextEdit::Output& field, std::string_view text) {
  // Without a caret, the keyboard or an active window nobody is typing, so there is no range.
  if (!field.selection || !field.response.has_focus() || !window_is_active(ui.input())) return {};
  const size_t cursor = field.selection->cursor;
  const CursorRange typed = field.composing.value_or(CursorRange{cursor, cursor});
  return spellcheck::Range{byte_of(text, typed.anchor), byte_of(text, typed.cursor)};
}

}

void draw_spelling_marks(Ui& ui, const TextEdit::Output& field, std::string_view text) {
  if (!is_whole(field, text)) return;
  const auto ranges = spellcheck::misspelled_ranges(text, typed_range(ui, field, text));
  if (ranges.empty()) return;
  Painter painter = ui.painter_at(field.text_clip);
  for (const auto& [begin, end] : ranges) {
    const size_t first = character_of(text, begin);
    const Rect from = field.galley->caret_rect_at_char(first, true);
    // Counted from the start of the word, then added to `first`.
    const Rect to = field.galley->caret_rect_at_char(first + character_of(text.substr(begin), end - begin));
    // A word broken over two lines gets no mark, because one straight zigzag can't follow it. Nor
    // does a word without width.
    if (std::abs(from.min.y - to.min.y) > 1 || to.min.x <= from.min.x) continue;
    const Vec2 origin = field.galley_pos;
    paint_zigzag(painter, origin.x + from.min.x, origin.x + to.min.x, origin.y + from.max.y);
  }
}

std::optional<spellcheck::Range> misspelled_word_at(const TextEdit::Output& field, std::string_view text, Vec2 pos) {
  if (!is_whole(field, text)) return {};
  // `pos` is on the screen, while the layout counts from its own corner.
  const size_t at = byte_of(text, field.galley->cursor_from_pos(pos - field.galley_pos).index);
  // Both ends belong to the word: with bytes 4 to 8, a position at 8, right behind the last
  // letter, still finds it.
  for (const spellcheck::Range& range : spellcheck::misspelled_ranges(text))
    if (range.begin <= at && at <= range.end) return range;
  return {};
}

}
