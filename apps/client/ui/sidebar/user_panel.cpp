#include "ui/sidebar/user_panel.h"

#include "style/palette.h"
#include "toolkit/containers.h"
#include "ui/call/panel/voice_panel.h"
#include "ui/sidebar/account_panel.h"
#include "ui/widgets/grayscale_text.h"
#include "ui/widgets/motion.h"
#include "ui/widgets/theme_gradient.h"

namespace ui::sidebar {

float user_panel_height(App& app) {
  return call::voice_panel_height(app) + ACCOUNT_PANEL_HEIGHT;
}

void draw_user_panel(App& app, Context& ctx, const Rect& card) {
  const Area area{.id = Id::of("floating_user_panel"), .order = Order::Middle, .pos = card.min};
  area.show(ctx, [&](Ui& ui) {
    motion::request(ctx, ui.layer(), {.kind = motion::Kind::Off});
    ui.allocate_rect(card);  // what lies under the card doesn't feel the pointer
    set_text_grayscale(ui, true);
    const auto& colours = palette::current();
    ui.painter().rect(card, CornerRadii::same(8), panel_fill(colours, colours.bg_secondary_alt));
    paint_theme_gradient(ctx, ui.painter(), card, 8, Pane::Tinted);
    ui.painter().rect(card.grown(-1), CornerRadii::same(7), {}, {1, colours.border});
    const Rect account{{card.min.x, card.max.y - ACCOUNT_PANEL_HEIGHT}, card.max};
    if (account.min.y > card.min.y) {
      call::draw_voice_panel(app, ui, {card.min, {card.max.x, account.min.y}});
      ui.painter().rect(Rect::from_size(account.min, {card.width(), 1}), {}, colours.border);
    }
    draw_account_panel(app, ui, account);
    set_text_grayscale(ui, false);
  });
}

}
