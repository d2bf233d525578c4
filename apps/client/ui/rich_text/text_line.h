#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string_view>
#include <vector>

#include "ui/widgets/names.h"

namespace ui::rich_text {

// One line of text with names, pictures and links among its words, wrapped where needed. All of it is laid out
// together, since right-to-left words can only be put in order for a whole line.
class TextLine {
 public:
  using Format = drawcore::text::SectionFormat;

  // A part, once the line was laid out.
  struct Placed {
    Response response;
    std::vector<Rect> boxes;  // one in each row, or several where text directions mix
    size_t part = 0;
  };
  // Paints what is behind the part's letters, and fills the room that the part has kept.
  using Draw = std::function<void(const Placed&)>;

  // All letters are on one baseline: `ascent` below the top of a row that holds nothing taller.
  TextLine(float most_width, float line_height, float ascent)
      : job_{.max_width = most_width, .fills_rows = true, .break_on_newline = false, .own_direction = true},
        line_height_(line_height),
        ascent_(ascent) {}

  void add(std::string_view letters, Format);
  void add_room(float width, Format);  // room for a picture, or just a gap
  uint32_t new_object() { return ++objects_; }

  // Everything added since the last part becomes a part. `draw` also describes it to screen readers; without `draw`,
  // they read its words.
  void end_part() { end_part({}, {}); }
  void end_part(Sense, Draw);

  // Called by `draw`: change the look of its part's letters in this frame.
  void recolour(const Placed&, Colour);
  void underline(const Placed&, Colour);

  Response place(Ui&);  // as the first thing in a wrapping row
  float width(Ui&) const;

 private:
  struct Part {
    size_t first = 0, end = 0;  // sections
    Sense sense{};
    Draw draw{};
    std::vector<Rect> boxes{};
  };

  void find_boxes(bool of_words_too);
  void draw_part(Ui&, size_t index);
  drawcore::text::TextJob& changed();

  TextJob job_;
  float line_height_, ascent_;
  std::vector<Part> parts_;
  uint32_t objects_ = 0;
  GalleyRef galley_;
  Vec2 origin_;
  std::optional<TextJob> changed_;
};

}
