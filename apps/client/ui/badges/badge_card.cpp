#include "ui/badges/badge_card.h"

#include <algorithm>

#include "style/fonts.h"
#include "style/palette.h"

namespace ui::badges {
namespace {

constexpr float WIDTH = 176;

FontSpec display(float size) {
  return {size, FontFamily::named("display")};
}

void title(Ui& ui, std::string_view text, const FontSpec& font, Colour colour, float line_height) {
  TextJob job;
  job.append(text, 0, {.font = font, .line_height = line_height, .colour = colour});
  job.max_width = WIDTH;
  job.align = Align::Center;
  const GalleyRef words = ui.painter().layout(std::move(job));
  const Rect rect = ui.allocate({WIDTH, words->rect.height()}).rect;
  ui.painter().galley({rect.center().x, rect.min.y}, words, colour);
}

void draw_card(Ui& ui, const Badge& badge) {
  constexpr Vec2 ICON{64, 64};
  const auto& colours = palette::current();
  const Colour quiet = colours.light ? colours.text_muted : Colour{181, 186, 193, 255};
  ui.spacing() = {};
  ui.set_width(WIDTH);
  const Rect box = ui.allocate({WIDTH, ICON.y}).rect;
  if (const std::string icon = icon_url(badge); !icon.empty())
    Image{.uri = icon, .spinner = false}.paint(ui, Rect::around(box.center(), ICON));
  ui.space(12);
  const Tier* tier = current_tier(badge);
  const bool has_tier = tier && !tier->name.empty();
  if (has_tier) title(ui, badge.name, fonts::medium(14), quiet, 18);
  ui.space(4);
  title(ui, has_tier ? tier->name : badge.name, display(16), colours.header_primary, 18);
  ui.space(badge.info_label.empty() ? 8 : 4);
  if (!badge.info_label.empty()) title(ui, badge.info_label, fonts::medium(14), quiet, 18);
}

void paint_caret(Painter painter, const Rect& card, float x) {
  const auto& colours = palette::current();
  const float bottom = card.max.y;
  const Vec2 tip{x, bottom + 7};
  painter.polygon({{x - 8, bottom - 1}, {x + 8, bottom - 1}, tip}, colours.bg_window);
  painter.segment({x - 8, bottom - 0.5f}, tip, {1, colours.border});
  painter.segment({x + 8, bottom - 0.5f}, tip, {1, colours.border});
}

}

void show_badge_card(Ui& ui, const Rect& icon, const Badge& badge) {
  constexpr float CARET_TO_SIDE = 14;
  const auto& colours = palette::current();
  const Area area{.id = Id::of("badge_tooltip", badge.id),
                  .order = Order::Tooltip,
                  .pos = Vec2{icon.center().x, icon.min.y - 11},
                  .pivot = CENTER_BOTTOM,
                  .interactable = false,
                  .constrain = true};
  const Frame frame{.inner = Margin::xy(12, 16),
                    .corners = CornerRadii::same(8),
                    .fill = colours.bg_window,
                    .line = {1, colours.border},
                    .shadow = {.offset = {0, 12}, .blur = 24, .colour = palette::black(61)}};
  area.show(ui.ctx(), [&](Ui& ui) {
    const Rect card = frame.show(ui, [&](Ui& ui) { draw_card(ui, badge); }).rect;
    paint_caret(ui.painter(), card,
                std::clamp(icon.center().x, card.min.x + CARET_TO_SIDE, card.max.x - CARET_TO_SIDE));
  });
}

}
