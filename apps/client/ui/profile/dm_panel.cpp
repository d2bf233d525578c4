/*
 * Draws the profile panel beside a conversation: a themed ground, a card whose contents scroll,
 * and a button fixed at its foot that opens the full profile.
 */
#include "ui/profile/dm_panel.h"

#include "ui/profile/full_profile_host.h"
#include "ui/profile/header/profile_effect.h"
#include "ui/profile/profile_card.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/theme_gradient.h"

namespace ui::profile {
namespace {

constexpr float MARGIN = 8, FOOT = 74, BORDER = 2;

void draw_foot(App& app, Ui& ui, const ShownPerson& shown, const Rect& card) {
  const Rect strip{{card.min.x, card.max.y - FOOT}, card.max};
  // 18 off each side of a strip 74 high leaves a button 38 high.
  const Rect rect = strip.grown(-18);
  const ButtonLook look{.kind = ButtonKind::Neutral,
                        .text_size = 16,
                        .bold = false,
                        .ink = shown.colours.header_primary,
                        .line = {1, palette::faint(10)}};
  // The callback takes its own copy of the user, because `shown` is gone once the panel is drawn.
  if (button_at(ui, rect, Id::of("dm_view_full_profile", shown.id()), "View Full Profile", look).clicked())
    app.later([user = shown.user](App& app) { open_full_profile(app, user); });
}

}

void draw_dm_panel(App& app, Ui& ui, const User& user) {
  paint_theme_gradient(ui.ctx(), ui.painter(), ui.max_rect(), 0, Pane::Overlay);
  const ShownPerson shown = look_up(app, user, {}, Surface::Conversation);
  const Rect card = ui.max_rect().grown(-MARGIN);
  ui.painter().add(card_shape(card, shown.theme));
  // Ends above the foot, so that scrolled contents don't run beneath the button.
  const Rect body{card.min, {card.max.x, card.max.y - FOOT}};
  ui.child({.rect = body}, [&](Ui& ui) {
    ui.spacing() = {};
    const ScrollArea area{.id = Id::of("dm_profile", shown.id()), .max_size = body.size(), .shrink_y = false};
    area.show(ui, [&](Ui& ui) { draw_card(app, ui, shown, {.width = card.width(), .inset = BORDER}); });
  });
  // Drawn between the two, so that the effect lies over the card's contents but under the button.
  draw_profile_effect(app, ui, shown, card.grown(-BORDER));
  draw_foot(app, ui, shown, card);
}

}
