#include "ui/widgets/link_sentence.h"

#include <algorithm>

#include "style/fonts.h"
#include "style/palette.h"
#include "text/sentence.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/label.h"

namespace ui {
namespace {

std::optional<std::string_view> draw_pieces(Ui& ui, const char* english, std::initializer_list<SentenceLink> links,
                                            const FontSpec& font, Colour colour, float indent) {
  std::optional<std::string_view> clicked;
  ui.wrapping_row([&](Ui& ui) {
    ui.spacing() = {};
    ui.space(indent);
    for (const auto& [text, is_gap] : i18n::pieces_of(english)) {
      const auto* link = is_gap ? std::ranges::find(links, text, &SentenceLink::gap) : links.end();
      if (link == links.end())
        label(ui, text, font, colour);
      else if (inline_link(ui, link->caption, font, palette::current().text_link).clicked())
        clicked = link->gap;
    }
  });
  return clicked;
}

}

std::optional<std::string_view> link_sentence(Ui& ui, const char* english, std::initializer_list<SentenceLink> links,
                                              const FontSpec& font, Colour colour) {
  return draw_pieces(ui, english, links, font, colour, 0);
}

bool centred_link_sentence(Ui& ui, const char* english, const Caption& link) {
  const FontSpec font = fonts::plain(14);
  float width = 4;  // a rounding error must not wrap the line
  for (const auto& [text, is_gap] : i18n::pieces_of(english))
    width += caption_size(ui.painter(), is_gap ? link.shown() : text, font).x;
  const float indent = std::max((ui.available_width() - width) / 2, 0.f);

  bool is_clicked = false;
  ui.with_layout(Layout::column(), [&](Ui& ui) {
    is_clicked = draw_pieces(ui, english, {{"link", link}}, font, palette::current().text_normal, indent).has_value();
  });
  return is_clicked;
}

}
