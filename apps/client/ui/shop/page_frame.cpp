#include "ui/shop/page_frame.h"

#include <algorithm>
#include <cmath>
#include <string>

#include "discord/addresses.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "text/format/number_texts.h"
#include "ui/friends/page_header.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/quest_pieces.h"
#include "ui/widgets/tooltips.h"

namespace ui::shop {

void draw_page(Ui& ui, const Page& page, Body header, Body contents) {
  const Colour ground = palette::current().bg_primary;
  ui.painter().rect(ui.max_rect(), {}, ground);
  friends::draw_page_strip(ui, page.icon, page.title, header);
  CentralPanel{.frame = Frame{}}.show(ui, [&](Ui& ui) {
    const ScrollArea area{.id = Id::of("home_page", page.title), .shrink_y = false};
    area.show(ui, [&](Ui& ui) {
      Frame{.inner = Margin::xy(page.margin, 0)}.show(ui, [&](Ui& ui) {
        ui.spacing() = {};
        contents(ui);
      });
    });
  });
}

Grid::Grid(float width, size_t columns)
    : width(width), columns(columns), card_width(std::floor((width - GAP * float(columns - 1)) / float(columns))) {}

Grid Grid::fitting(float width, float narrowest_card) {
  return {width, size_t(std::max((width + GAP) / (narrowest_card + GAP), 1.f))};
}

void draw_grid(Ui& ui, const Grid& grid, size_t cards, float card_height,
               FunctionRef<void(const Rect&, size_t card)> draw_card) {
  const Vec2 size{grid.card_width, card_height}, step = size + Vec2{GAP, GAP};
  const size_t rows = (cards + grid.columns - 1) / grid.columns;
  const Vec2 start = ui.allocate({grid.width, float(rows) * step.y}).rect.min;
  const auto row_at = [&](float y) { return size_t(std::clamp((y - start.y) / step.y, 0.f, float(rows))); };
  const size_t first = row_at(ui.clip_rect().min.y - step.y), end = row_at(ui.clip_rect().max.y + 2 * step.y);
  for (size_t card = first * grid.columns; card < std::min(end * grid.columns, cards); ++card) {
    const Vec2 place{float(card % grid.columns), float(card / grid.columns)};
    draw_card(Rect::from_size(start + place * step, size), card);
  }
}

void paint_card(Painter& painter, const Rect& card, bool is_lit) {
  const auto& colours = palette::current();
  painter.rect(card, CornerRadii::same(12), is_lit ? colours.bg_secondary_alt : colours.bg_secondary,
               {1, palette::faint(is_lit ? 61 : 31)});
}

void draw_orb_balance(App& app, Ui& ui) {
  const auto orbs = app::load_orb_balance(app);
  if (!orbs) return;
  const std::string digits = format::thousands(*orbs);
  const Vec2 size{caption_size(ui.painter(), digits, fonts::bold(14)).x + 42, 30};
  if (size.x > ui.available_width()) return;
  ui.space(ui.available_width() - size.x);
  const Response chip = ui.allocate(size);
  const Vec2 left{chip.rect.min.x, chip.rect.center().y};
  ui.painter().rect(chip.rect, CornerRadii::same(8), palette::faint(20), {1, palette::faint(51)});
  paint_orb(ui.painter(), left + Vec2{17, 0}, 8);
  ui.painter().text(left + Vec2{31, 0}, LEFT_CENTER, digits, fonts::bold(14), palette::current().header_primary);
  tooltip(chip.describe(WidgetNode::Label, i18n::translate("Your Orbs"), digits), "Your Orbs");
}

Response banner_button(Ui& ui, const Rect& rect, const Caption& caption, Colour ink) {
  return button_at(ui, rect, Id::of("banner_button", caption.shown()), caption,
                   {.fill = Shades{palette::WHITE, {225, 225, 225, 255}}, .ink = ink});
}

Colour nitro_pink() {
  return palette::current().light ? Colour{176, 38, 170, 255} : Colour{255, 115, 250, 255};
}

void open_on_site(Ui& ui, std::string_view path) {
  ui.ctx().open_url(std::string(discord::addresses::WEB).append(path));
}

}
