/*
 * Stacks the parts of the user's card: the music card at the top, the voice panel in the middle
 * and the account at the bottom. The height is the sum of the three, and drawing asks the same
 * height functions again, so the card passed in has to be as high as user_panel_height says.
 */
#include "ui/sidebar/user_panel.h"

#include "style/palette.h"
#include "toolkit/containers.h"
#include "toolkit/groups.h"
#include "ui/call/panel/voice_panel.h"
#include "ui/sidebar/account_panel.h"
#include "ui/spotify_player/card.h"
#include "ui/widgets/grayscale_text.h"
#include "ui/widgets/motion.h"
#include "ui/widgets/theme_gradient.h"

namespace ui::sidebar {

// A part that isn't there counts as 0. With neither music nor a call, the card is
// ACCOUNT_PANEL_HEIGHT high.
float user_panel_height(App& app) {
  return spotify_player::card_height(app) + call::voice_panel_height(app) + ACCOUNT_PANEL_HEIGHT;
}

void draw_user_panel(App& app, Context& ctx, const Rect& card) {
  const Area area{.id = Id::of("floating_user_panel"), .order = Order::Middle, .pos = card.min};
  area.show(ctx, [&](Ui& ui) {
    motion::request(ctx, ui.layer(), {.kind = motion::Kind::Off});
    name_layer(ui, WidgetDetails::Landmark, i18n::translate("Account"));
    ui.allocate_rect(card);  // so that what is behind the card doesn't react to the pointer
    // Switched off again at the end of this function; an early return in between would skip that.
    set_text_grayscale(ui, true);
    const auto& colours = palette::current();
    ui.painter().rect(card, CornerRadii::same(8), panel_fill(colours, colours.bg_secondary_alt));
    paint_theme_gradient(ctx, ui.painter(), card, 8, Pane::Tinted);
    // Drawn after the fill and the gradient so that they don't cover it. It lies 1 further in,
    // hence the radius of 7 instead of 8.
    ui.painter().rect(card.grown(-1), CornerRadii::same(7), {}, {1, colours.border});
    // The account is measured from the bottom and the music from the top. The voice panel gets
    // whatever lies between them.
    const Rect account{{card.min.x, card.max.y - ACCOUNT_PANEL_HEIGHT}, card.max};
    const Rect music = Rect::from_size(card.min, {card.width(), spotify_player::card_height(app)});
    const auto draw_line = [&](float y) {
      ui.painter().rect({{card.min.x, y}, {card.max.x, y + 1}}, {}, colours.border);
    };
    if (music.height() > 0) {
      spotify_player::draw_spotify_card(app, ui, music);
      draw_line(music.max.y);
    }
    if (call::voice_panel_height(app) > 0) {
      call::draw_voice_panel(app, ui, {{card.min.x, music.max.y}, {card.max.x, account.min.y}});
      draw_line(account.min.y);
    }
    draw_account_panel(app, ui, account);
    set_text_grayscale(ui, false);
  });
}

}
