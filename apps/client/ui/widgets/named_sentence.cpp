/*
 * Puts a name into the gap of a translated sentence, either painted at once on a single line or as
 * a TextJob for the caller to lay out.
 */
#include "ui/widgets/named_sentence.h"

#include <algorithm>

#include "style/fonts.h"
#include "style/palette.h"
#include "ui/widgets/emoji_text.h"

namespace ui {

Rect paint_named_line(Ui& ui, Vec2 left, std::string_view sentence, const LineInk& words, std::string_view name,
                      const LineInk& name_ink, float width) {
  constexpr float NARROWEST_NAME = 24;
  const auto pieces = i18n::pieces_in(sentence);
  // What the fixed words leave for the name: with 200 in all and words of 60 and 50, it is cut at
  // 90.
  float room = width;
  for (const auto& [text, gap] : pieces)
    if (!gap) room -= text_width(ui, text, words.font);
  Rect place;
  for (const auto& [text, gap] : pieces) {
    const auto& [font, colour] = gap ? name_ink : words;
    const float most = gap ? std::max(room, NARROWEST_NAME) : width;
    const Rect painted = paint_line(ui, left, gap ? name : text, font, colour, most);
    if (gap) place = painted;
    width -= painted.width();
    left.x = painted.max.x;
  }
  // An empty Rect if the sentence has no gap.
  return place;
}

TextJob named_sentence(std::span<const i18n::Piece> sentence, std::string_view name) {
  const Colour colour = palette::current().header_secondary;
  TextJob job;
  for (const auto& [text, gap] : sentence)
    job.append(gap ? name : text, 0,
               {.font = gap ? fonts::bold(16) : fonts::plain(16), .line_height = 20, .colour = colour});
  return job;
}

}
