/*
 * Draws tabs and lets the user choose one from a row. choose_in_tabs works out the room left for
 * words, fit_captions makes the font smaller and sets the width at which captions are cut, and tab
 * then measures, paints and senses each one. The order matters, since tab relies on the font and
 * the limit in the look. Nothing is stored here: the caller holds the current choice and gets back
 * the index of a new one.
 */
#include "ui/widgets/tabs.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <string>
#include <utility>
#include <vector>

#include "style/fonts.h"
#include "style/palette.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/fitted_caption.h"

namespace ui {

TabLook underlined_tabs() {
  const palette::Palette& colours = palette::current();
  return {.height = 34,
          .gap = 24,
          .font = fonts::bold(15),
          .text_rise = 2,
          .ink = {colours.interactive_normal, colours.header_primary},
          .selected_ink = colours.header_primary,
          .selected_underline = colours.accent};
}

TabLook pill_tabs() {
  const palette::Palette& colours = palette::current();
  return {.height = 32,
          .gap = 8,
          .padding = 12,
          .font = fonts::bold(14),
          .ink = {colours.interactive_normal, colours.interactive_hover},
          .fill = {.lit = colours.bg_hover},
          .selected_ink = colours.header_primary,
          .selected_fill = colours.bg_selected};
}

namespace {

// The width at which the longest captions are cut, so that all fit into `room`.
float widest_caption(std::vector<float> widths, float room) {
  // From the shortest up, so that what short captions leave over goes to the longer ones. Widths
  // of 40, 100 and 200 in a room of 240: 40 is under its share of 80, 100 just fits its share of
  // 100, and 200 is over the 100 that remain. Cutting at 100 then fills the 240 exactly.
  std::ranges::sort(widths);
  for (size_t i = 0; i < widths.size(); ++i) {
    const float share = std::floor(room / float(widths.size() - i));
    if (widths[i] > share) return share;
    room -= widths[i];
  }
  // Everything fits, or there are no captions, so nothing is to be cut.
  return std::numeric_limits<float>::infinity();
}

}

Response tab(Ui& ui, const Caption& caption, bool selected, const TabLook& look, size_t badge) {
  constexpr float UNDERLINE = 2, BADGE = 16, TO_BADGE = 8;
  Painter& painter = ui.painter();
  const std::string count = std::to_string(badge);
  const float whole_width = caption_size(painter, caption.shown(), look.font).x;
  const bool is_cut = whole_width > look.widest;
  const std::string text =
      is_cut ? cut_to_width(ui, caption.shown(), look.font, look.widest) : std::string(caption.shown());
  // Measured again after a cut, so the tab is as wide as the text it really shows.
  const float text_width = is_cut ? caption_size(painter, text, look.font).x : whole_width;
  // Zero means no badge and takes no room. A short number gets the full 16, which makes the pill a
  // circle.
  const float badge_width = badge ? std::max(BADGE, caption_size(painter, count, fonts::bold(12)).x + 9) : 0;
  const Rect rect =
      ui.allocate({text_width + 2 * look.padding + (badge ? TO_BADGE + badge_width : 0), look.height}).rect;
  // The id comes from the caption, so that the focus stays on the tab when others come and go.
  const Response tab = ui.interact(rect, ui.id().with("tab", caption.shown()), Sense::clicks());

  const bool lit = is_lit(tab);
  const Vec2 left{rect.min.x + look.padding, rect.center().y - look.text_rise};
  painter.rect(rect, CornerRadii::same(8), selected ? look.selected_fill : look.fill.when(lit));
  painter.text(left, LEFT_CENTER, text, look.font, selected ? look.selected_ink : look.ink.when(lit));
  painter.rect({{rect.min.x, rect.max.y - UNDERLINE}, rect.max}, CornerRadii::same(1),
               selected ? look.selected_underline : look.underline.when(lit));
  if (badge) {
    // Starts from `left`, which already has the rise of the text, so the number stays level with
    // the caption.
    const Rect pill = Rect::from_size(left + Vec2{text_width + TO_BADGE, -BADGE / 2}, {badge_width, BADGE});
    painter.rect(pill, CornerRadii::same(BADGE / 2), palette::MENTION_RED);
    painter.text(pill.center(), CENTER, count, fonts::bold(12), palette::WHITE);
  }
  // Describes the tab with its whole caption, even when a cut one is painted.
  return tab.hand().describe(WidgetNode::Tab, caption.shown(), selected ? "on" : "off");
}

void fit_captions(Ui& ui, TabLook& look, std::span<const std::string_view> captions, float room) {
  const float smallest = smallest_fitted_size(look.font.size);
  std::vector<float> widths(captions.size());
  // Fills the widths anew at each try, so when the loop ends they belong to the font size that was
  // kept, as the limit below needs. With a smallest size of 12, a font of 15 is tried at 15, 14,
  // 13 and 12.
  const auto fit = [&] {
    std::ranges::transform(captions, widths.begin(),
                           [&](std::string_view text) { return caption_size(ui.painter(), text, look.font).x; });
    return std::accumulate(widths.begin(), widths.end(), 0.f) <= room;
  };
  // In whole points, since each size has glyphs of its own in the atlas.
  while (!fit() && look.font.size - 1 >= smallest) --look.font.size;
  look.widest = widest_caption(std::move(widths), room);
}

Chosen choose_in_tabs(Ui& ui, const ChoiceList& choices, TabLook look) {
  Chosen chosen;
  ui.row([&](Ui& ui) {
    ui.spacing().x = look.gap;
    std::vector<std::string_view> captions;
    for (size_t i = 0; i < choices.count; ++i) captions.push_back(choices.at(i).text.shown());
    // Counts a gap for each tab, though there is one gap fewer, so the next line adds one back.
    // Three tabs with padding 12 and gap 8 in 300 points: 300 + 8 - 3 * 32 = 212 for the words,
    // the same as 300 less 72 of padding and 16 of gaps.
    const float beside = 2 * look.padding + look.gap;
    fit_captions(ui, look, captions, ui.available_width() + look.gap - beside * float(choices.count));
    for (size_t i = 0; i < choices.count; ++i)
      ui.scope(ui.id().with(i), [&](Ui& ui) {  // two captions may have the same translation
        // A click on the current tab isn't reported, so a result means a real change.
        if (tab(ui, choices.at(i).text, choices.current == i, look).clicked() && choices.current != i) chosen = i;
      });
  });
  return chosen;
}

}
