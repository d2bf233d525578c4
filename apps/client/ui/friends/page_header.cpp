/*
 * Draws the strip above a page: an icon, a title when there is room, and a row of tabs that adapts
 * to the width. Widths are worked out before anything is drawn, from the same look and font that
 * the tabs are drawn with. When space runs short, the title goes first, then gaps and edges
 * shrink, and captions are fitted last.
 */
#include "ui/friends/page_header.h"

#include <algorithm>
#include <string_view>
#include <vector>

#include "style/accent.h"
#include "style/fonts.h"
#include "style/legible.h"
#include "style/palette.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/label.h"
#include "ui/widgets/tabs.h"
#include "ui/widgets/theme_gradient.h"

namespace ui::friends {
namespace {

constexpr Colour ACCENT_FAINT{31, 13, 5, 40}, ACCENT_TEXT{242, 148, 92, 255};

FontSpec caption_font() {
  return fonts::plain(16);
}

// Gives a tab its full padding; draw_tabs takes the thinner edges off the result. Both frame_width
// and the drawing start from this look, so a change of padding here reaches the measurements too.
TabLook look_of(const Tab& tab) {
  const auto& colours = palette::current();
  TabLook look = pill_tabs();
  look.font = caption_font();
  look.fill = {.lit = palette::faint(31)};
  look.selected_fill = palette::faint(51);
  if (!tab.stands_out) return look;
  look.fill = {colours.accent, palette::ACCENT_LIT};
  look.ink = {palette::WHITE, palette::WHITE};
  look.selected_fill = ACCENT_FAINT;
  look.selected_ink = palette::legible(ACCENT_TEXT);
  return look;
}

constexpr float DOT = 12, GAP = 16;

// The width of a tab without its caption.
float frame_width(const Tab& tab) {
  // Room set aside for the badge; a tab whose count is 0 gets none.
  constexpr float COUNT = 32;
  return 2 * look_of(tab).padding + (tab.count ? COUNT : 0) + GAP;
}

float caption_width(Ui& ui, const Tab& tab) {
  return caption_size(ui.painter(), tab.label.shown(), caption_font()).x;
}

}

void draw_page_strip(Ui& ui, const char* icon, const Caption& title, Body rest) {
  constexpr float HEIGHT = 48;
  const auto& colours = palette::current();
  const Panel strip{.side = Panel::Top,
                    .id = Id::of("friends_header"),
                    .size = HEIGHT,
                    .frame = Frame{.inner = Margin::xy(16, 0), .fill = panel_fill(colours, colours.bg_primary)}};
  strip.show(ui, [&](Ui& ui) {
    ui.sized({ui.available_width(), HEIGHT}, Layout::row(), [&](Ui& ui) {
      ui.spacing().x = 8;
      paint_icon(ui.painter(), ui.allocate({20, 20}).rect.center(), icon, 20, colours.text_muted);
      if (!title.empty()) label(ui, title, fonts::bold(16), colours.header_primary);
      rest(ui);
    });
  });
}

std::optional<size_t> draw_tabs(Ui& ui, std::span<const Tab> tabs) {
  ui.painter().circle(ui.allocate({DOT, 32}).rect.center(), 2, palette::current().interactive_muted);
  // Measured after the dot has taken its place, then reduced by the frame of each tab, so that
  // what remains is for captions.
  float room = ui.available_width();
  float needed = 0;
  std::vector<std::string_view> captions;
  for (const Tab& each : tabs) {
    room -= frame_width(each);
    needed += caption_width(ui, each);
    captions.push_back(each.label.shown());
  }
  // Before their captions shrink, the tabs move closer together, and then get thinner edges.
  constexpr float LEAST_GAP = 4, MOST_OFF_EDGE = 6;
  // What each tab must give up. Say three tabs have captions of 300 in a room of 240: each lacks
  // 20. The gap gives 12, the two edges give 4 each, and the captions get 240 + 20 * 3 = 300,
  // which is enough. If each lacked 30, the gap and edges would give their most, 24, and the
  // captions would have to shrink.
  const float missing = std::max(0.f, needed - room) / float(tabs.size());
  const float closer = std::min(missing, GAP - LEAST_GAP);
  const float off_edge = std::min((missing - closer) / 2, MOST_OFF_EDGE);
  ui.spacing().x = GAP - closer;
  TabLook fitted{.font = caption_font()};
  fit_captions(ui, fitted, captions, room + (closer + 2 * off_edge) * float(tabs.size()));
  std::optional<size_t> clicked;
  for (size_t i = 0; i < tabs.size(); ++i) {
    TabLook look = look_of(tabs[i]);
    look.padding -= off_edge;
    // One font and one greatest width for the whole row, so that the tabs shrink alike.
    look.font = fitted.font;
    look.widest = fitted.widest;
    if (tab(ui, tabs[i].label, tabs[i].selected, look, tabs[i].count).clicked()) clicked = i;
  }
  return clicked;
}

// In a narrow window, the icon replaces the title.
std::optional<size_t> draw_page_header(Ui& ui, const char* icon, const Caption& title, std::span<const Tab> tabs) {
  // Two margins of 16, the icon of 20, three gaps of 8 and the dot: 88. These follow the sizes in
  // draw_page_strip and draw_tabs and must change with them.
  constexpr float AROUND_TITLE = 2 * 16 + 20 + 3 * 8 + DOT;
  float needed = AROUND_TITLE + text_width(ui, title.shown(), fonts::bold(16));
  for (const Tab& each : tabs) needed += frame_width(each) + caption_width(ui, each);
  std::optional<size_t> clicked;
  draw_page_strip(ui, icon, needed <= ui.available_width() ? title : Caption(),
                  [&](Ui& ui) { clicked = draw_tabs(ui, tabs); });
  return clicked;
}

void draw_empty_page(Ui& ui, const char* text) {
  ui.space(60);
  const Response row = ui.allocate({ui.available_width(), 24});
  row.describe(WidgetNode::Notice, i18n::translate(text));
  ui.painter().text(row.rect.center(), CENTER, i18n::translate(text), fonts::plain(15), palette::current().text_muted);
}

}
