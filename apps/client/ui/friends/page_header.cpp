#include "ui/friends/page_header.h"

#include <algorithm>
#include <string>

#include "style/fonts.h"
#include "style/palette.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/label.h"
#include "ui/widgets/theme_gradient.h"

namespace ui::friends {
namespace {

constexpr Colour ACCENT_HOVERED{169, 69, 25, 255}, ACCENT_FAINT{31, 13, 5, 40}, ACCENT_TEXT{242, 148, 92, 255};

struct TabColours {
  Colour fill, label;
};

TabColours colours_of(const Tab& tab, bool lit) {
  const auto& colours = palette::current();
  if (tab.stands_out)
    return tab.selected ? TabColours{ACCENT_FAINT, ACCENT_TEXT}
                        : TabColours{lit ? ACCENT_HOVERED : colours.accent, palette::WHITE};
  if (tab.selected) return {palette::faint(51), colours.header_primary};
  return {lit ? palette::faint(31) : Colour{}, lit ? colours.interactive_hover : colours.interactive_normal};
}

}

Response draw_tab(Ui& ui, const Tab& tab) {
  constexpr float SIDE = 12, HEIGHT = 32, GAP = 8;
  const std::string_view label = tab.label.shown();
  const std::string count = std::to_string(tab.count);
  const float text = caption_size(ui.painter(), label, fonts::plain(16)).x;
  const float badge = tab.count ? std::max(caption_size(ui.painter(), count, fonts::bold(12)).x + 9, 16.f) : 0;

  const Rect rect = ui.allocate({text + 2 * SIDE + (badge ? GAP + badge : 0), HEIGHT}).rect;
  const Response response = ui.interact(rect, Id::of("friends_tab", label), Sense::clicks());
  response.hand().describe(WidgetNode::Button, label);
  const TabColours colours = colours_of(tab, response.hovered() || response.has_focus());
  const float middle = rect.center().y;
  ui.painter().rect(rect, CornerRadii::same(8), colours.fill);
  ui.painter().text({rect.min.x + SIDE, middle}, LEFT_CENTER, label, fonts::plain(16), colours.label);
  if (badge) {
    const Rect pill = Rect::from_size({rect.min.x + SIDE + text + GAP, middle - 8}, {badge, 16});
    ui.painter().rect(pill, CornerRadii::same(8), palette::MENTION_RED);
    ui.painter().text(pill.center(), CENTER, count, fonts::bold(12), palette::WHITE);
  }
  return response;
}

void draw_page_header(Ui& ui, const char* icon, const Caption& title, Body tabs) {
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
      ui.painter().circle(ui.allocate({12, 32}).rect.center(), 2, colours.interactive_muted);
      ui.spacing().x = 16;
      tabs(ui);
    });
  });
}

void draw_empty_page(Ui& ui, const char* text) {
  ui.space(60);
  const Rect row = ui.allocate({ui.available_width(), 24}).rect;
  ui.painter().text(row.center(), CENTER, i18n::translate(text), fonts::plain(15), palette::current().text_muted);
}

}
