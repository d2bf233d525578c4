#pragma once

#include <functional>
#include <string_view>
#include <vector>

#include "toolkit/memory.h"
#include "toolkit/painter.h"
#include "toolkit/style.h"
#include "toolkit/widget_details.h"

namespace toolkit {

// The laid out text of a field, from (0, 0) on. A very long text is cut into pieces, of which only those that are
// needed are laid out; the size of the others is guessed. The pieces are below each other, or side by side in a field
// of one line.
class LaidOutText {
 public:
  using Maker = std::function<GalleyRef(std::string_view)>;

  struct Piece {
    size_t begin = 0, end = 0;    // bytes
    size_t first = 0, count = 0;  // characters, without the line break that may follow
    bool breaks = false;          // a line break follows
    Vec2 pos, size;
    GalleyRef galley;
  };
  // Kept between frames, so that a scrolled text stays where it is.
  using Sizes = std::vector<Piece>;

  LaidOutText(std::string_view, bool one_line, Vec2 letter, float wrap_width, Maker, Sizes& known);

  Rect rect() const;
  const Piece& piece_at(size_t character);  // laid out

  // `at_end`: where a line is wrapped, the end of the upper row, not the beginning of the lower one.
  Rect caret(size_t character, bool at_end = false);
  size_t character_at(Vec2, bool* at_end = nullptr);
  CursorRange row_at(size_t character, bool at_end = false);
  std::vector<LetterSides> letters(CursorRange row);  // in the order of the text

  // The place to the left or right on the screen, where text runs in both directions. None: the row has no
  // right-to-left text.
  std::optional<size_t> beside_in_mixed_row(size_t character, bool to_right);

  void paint(Painter&, Vec2 origin, Colour);
  std::vector<Rect> boxes(CursorRange, const Rect& visible);  // around the selected letters, row by row

 private:
  void lay_out(Piece&);
  void stack();

  std::string_view text_;
  bool one_line_;
  Maker make_;
  Sizes& pieces_;
};

}
