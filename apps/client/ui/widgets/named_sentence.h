#pragma once

#include <span>
#include <string_view>

#include "text/sentence.h"
#include "ui/widgets/names.h"

namespace ui {

// One line with a gap for the name, beginning at `left`. A long name is cut, so that the end of the sentence still
// fits. Returns the name's rectangle.
struct LineInk {
  FontSpec font;
  Colour colour;
};
Rect paint_named_line(Ui&, Vec2 left, std::string_view sentence, const LineInk& words, std::string_view name,
                      const LineInk& name_ink, float width);

// A dialog's question, with the name in bold in the gap of the sentence.
TextJob named_sentence(std::span<const i18n::Piece>, std::string_view name);

}
