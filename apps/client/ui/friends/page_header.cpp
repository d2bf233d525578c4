#include "ui/friends/page_header.h"

#include <algorithm>
#include <string>

#include "style/fonts.h"
#include "style/legible.h"
#include "style/palette.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/label.h"
#include "ui/widgets/tabs.h"
#include "ui/widgets/theme_gradient.h"

namespace ui::friends {
namespace {

constexpr Colour ACCENT_HOVERED{169, 69, 25, 255}, ACCENT_FAINT{31, 13, 5, 40}, ACCENT_TEXT{242, 148, 92, 255};

TabLook look_of(const Tab& tab) {
  const auto& colours = palette::current();
  TabLook look = pill_tabs();
  look.font = fonts::plain(16);
  look.fill = {.lit = palette::faint(31)};
  look.selected_fill = palette::faint(51);
  if (!tab.stands_out) return look;
  look.fill = {colours.accent, ACCENT_HOVERED};
  look.ink = {palette::WHITE, palette::WHITE};
  look.selected_fill = ACCENT_FAINT;
  look.selected_ink = palette::legible(ACCENT_TEXT);
  return look;
}

}

Response draw_tab(Ui& ui, const Tab& shown) {
  return tab(ui, shown.label, shown.selected, look_of(shown), shown.count);
}

void draw_page_strip(Ui& ui, const char* icon, const Caption& title, Body rest) {
  constexpr float HEIGHT = 48;
  const auto& colours = palette::current();
  const Panel strip{.side = Panel::Top,
                    .id = Id::of("friends_header"),
                    .size = HEIGHT,
                    .min = HEIGHT,
                    .max = HEIGHT,
                    .frame = Frame{.inner = Margin::xy(16, 0), .fill = panel_fill(colours, colours.bg_primary)}};
  strip.show(ui, [&](Ui& ui) {
    ui.sized({ui.available_width(), HEIGHT}, Layout::row(), [&](Ui& ui) {
      ui.spacing().x = 8;
      paint_icon(ui.painter(), ui.allocate({20, 20}).rect.center(), icon, 20, colours.text_muted);
      label(ui, title, fonts::bold(16), colours.header_primary);
      rest(ui);
    });
  });
}

void draw_title_dot(Ui& ui) {
  ui.painter().circle(ui.allocate({12, 32}).rect.center(), 2, palette::current().interactive_muted);
  ui.spacing().x = 16;
}

void draw_page_header(Ui& ui, const char* icon, const Caption& title, Body tabs) {
  draw_page_strip(ui, icon, title, [&](Ui& ui) {
    draw_title_dot(ui);
    tabs(ui);
  });
}

void draw_empty_page(Ui& ui, const char* text) {
  ui.space(60);
  const Rect row = ui.allocate({ui.available_width(), 24}).rect;
  ui.painter().text(row.center(), CENTER, i18n::translate(text), fonts::plain(15), palette::current().text_muted);
}

}
