#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string_view>
#include <vector>

#include "ui/widgets/names.h"

namespace ui::rich_text {

// One line of a text with names, pictures and links among its words, wrapping as it must. All of it is laid out
// together: where words run from the right, nothing less than the line has an order.
class TextLine {
 public:
  using Format = drawcore::text::SectionFormat;

  // What a part has become.
  struct Placed {
    Response response;
    std::vector<Rect> boxes;  // in each row one, or several where directions mix
    size_t part = 0;
  };
  // Paints what lies behind the letters, and what stands in the room that the part has kept.
  using Draw = std::function<void(const Placed&)>;

  // All letters stand on one baseline, that far below the top of a row which holds nothing taller.
  TextLine(float most_width, float line_height, float ascent)
      : job_{.max_width = most_width, .fills_rows = true, .break_on_newline = false, .own_direction = true},
        line_height_(line_height),
        ascent_(ascent) {}

  void add(std::string_view letters, Format);
  void add_room(float width, Format);  // for a picture, or none
  uint32_t new_object() { return ++objects_; }

  // All that was added since the last part is one. `draw` describes what it is; without one, it is words to be read.
  void end_part() { end_part({}, {}); }
  void end_part(Sense, Draw);

  // For `draw`: the letters of its part look different in this frame.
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
