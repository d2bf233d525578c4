#include "ui/profile/dm_panel.h"

#include "style/fonts.h"
#include "ui/profile/full_profile_host.h"
#include "ui/profile/header/profile_effect.h"
#include "ui/profile/profile_card.h"
#include "ui/widgets/theme_gradient.h"

namespace ui::profile {
namespace {

constexpr float MARGIN = 8, FOOT = 74, BORDER = 2;

void draw_foot(App& app, Ui& ui, const ShownPerson& shown, const Rect& card) {
  const Rect strip{{card.min.x, card.max.y - FOOT}, card.max};
  const Rect rect = strip.grown(-18);
  const std::string_view caption = i18n::translate("View Full Profile");
  const Response button = ui.interact(rect, Id::of("dm_view_full_profile", shown.id()), Sense::clicks());
  const bool lit = button.hovered() || button.has_focus();
  ui.painter().rect(rect, CornerRadii::same(8), palette::faint(lit ? 51 : 31), {1, palette::faint(10)});
  ui.painter().text(rect.center(), CENTER, caption, fonts::medium(16), shown.colours.header_primary);
  if (button.hand().describe(WidgetNode::Button, caption).clicked())
    app.later([user = shown.user](App& app) { open_full_profile(app, user); });
}

}

void draw_dm_panel(App& app, Ui& ui, const User& user) {
  paint_theme_gradient(ui.ctx(), ui.painter(), ui.max_rect(), 0, Pane::Overlay);
  const ShownPerson shown = look_up(app, user, {}, Surface::Conversation);
  const Rect card = ui.max_rect().grown(-MARGIN);
  ui.painter().add(card_shape(card, shown.theme));
  const Rect body{card.min, {card.max.x, card.max.y - FOOT}};
  ui.child({.rect = body}, [&](Ui& ui) {
    ui.spacing() = {};
    const ScrollArea area{
        .id = Id::of("dm_profile", shown.id()), .max_size = body.size(), .shrink_x = false, .shrink_y = false};
    area.show(ui, [&](Ui& ui) { draw_card(app, ui, shown, {.width = card.width(), .inset = BORDER}); });
  });
  draw_profile_effect(app, ui, shown, card.grown(-BORDER));
  draw_foot(app, ui, shown, card);
}

}
