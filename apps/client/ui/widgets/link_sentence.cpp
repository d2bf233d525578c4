#include "ui/widgets/link_sentence.h"

#include <algorithm>

#include "style/fonts.h"
#include "style/palette.h"
#include "text/sentence.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/label.h"

namespace ui {

bool link_sentence(Ui& ui, const char* english, const Caption& link) {
  const palette::Palette& colours = palette::current();
  const FontSpec font = fonts::plain(14);
  const auto pieces = i18n::pieces_of(english);
  float width = 4;  // a rounding error must not wrap the line
  for (const auto& [text, gap] : pieces) width += caption_size(ui.painter(), gap ? link.shown() : text, font).x;
  const float indent = std::max((ui.available_width() - width) / 2, 0.f);

  bool is_clicked = false;
  ui.with_layout(Layout::column(), [&](Ui& ui) {
    ui.wrapping_row([&](Ui& ui) {
      ui.spacing() = {};
      ui.space(indent);
      for (const auto& [text, gap] : pieces)
        if (gap)
          is_clicked = inline_link(ui, link, font, colours.text_link).clicked();
        else
          label(ui, text, font, colours.text_normal);
    });
  });
  return is_clicked;
}

}
