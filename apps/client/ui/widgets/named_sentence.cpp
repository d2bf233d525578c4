#include "ui/widgets/named_sentence.h"

#include "style/fonts.h"
#include "style/palette.h"

namespace ui {

TextJob named_sentence(std::span<const i18n::Piece> sentence, std::string_view name) {
  const Colour colour = palette::current().header_secondary;
  TextJob job;
  for (const auto& [text, gap] : sentence)
    job.append(gap ? name : text, 0,
               {.font = gap ? fonts::bold(16) : fonts::plain(16), .line_height = 20, .colour = colour});
  return job;
}

}
