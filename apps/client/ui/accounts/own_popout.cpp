/*
 * Opens, draws and closes the popout with the user's own profile card and the rows below it.
 * `toggle` stores the rectangle of the panel it hangs on, and `draw` runs in each frame and shows
 * the popout while that rectangle is set. Before the user is known it offers only a message and a
 * way to log out. Closing resets the whole state, so no submenu is still open the next time.
 */
#include "ui/accounts/own_popout.h"

#include <algorithm>
#include <optional>

#include "app/account/account_switch.h"
#include "app/account/session.h"
#include "app/pages.h"
#include "discord/routes/commerce.h"
#include "store/store.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "ui/accounts/own_cards.h"
#include "ui/profile/full_profile_host.h"
#include "ui/profile/profile_card.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/label.h"
#include "ui/widgets/popout.h"

namespace ui::accounts::own_popout {
namespace {

constexpr float WIDTH = 300;

struct OwnPopout {
  // Serves as the open flag and as the opener above which the popout is placed.
  std::optional<Rect> panel;  // none: closed
  accounts::OpenMenu menu;
};

void draw_contents(App& app, Ui& ui, const profile::ShownPerson& me, OwnPopout& popout) {
  constexpr float LEAST_HEIGHT = 160, ABOVE = 20;
  // The card's size is known only after its contents are drawn, but its shape belongs behind them.
  // So a place in the paint order is reserved here and filled afterwards.
  const size_t behind = ui.painter().reserve();
  // The room above the panel, less a margin: a panel whose top is at 730 allows 710, and one at
  // 150 would give 130 and gets 160. Taller contents scroll.
  const float most_height = std::max(popout.panel->min.y - ABOVE, LEAST_HEIGHT);
  const Response card = ui.scope([&](Ui& ui) {
    ui.spacing() = {};
    ui.set_width(WIDTH);
    const ScrollArea area{.id = Id::of("own_popout_contents"),
                          .max_size = {WIDTH, most_height},
                          .min_scrolled = {64, most_height},
                          .bars = ScrollArea::Hidden};  // one would lie on the banner
    area.show(ui, [&](Ui& ui) {
      profile::draw_card(app, ui, me, {.width = WIDTH});
      const Frame room{.inner = {.left = 16, .right = 16, .top = 9, .bottom = 22}};
      room.show(ui, [&](Ui& ui) {
        ui.spacing().y = 12;
        accounts::draw_own_cards(app, ui, popout.menu);
      });
    });
  });
  ui.painter().set(behind, profile::card_shape(card.rect, me.theme));
  // Drawn outside the scroll area, after the rows have settled which menu is open.
  accounts::draw_open_menu(app, ui, popout.menu);
}

// Shown as long as the gateway hasn't said who the user is.
void draw_way_out(App& app, Ui& ui) {
  const auto& colours = palette::current();
  label(ui, "You're not connected yet.", fonts::bold(16), colours.header_primary);
  // The reason is shown only if the session has recorded one.
  if (const std::string& trouble = app.state<app::Session>().trouble; !trouble.empty())
    label(ui, std::string_view(trouble), fonts::plain(14), colours.header_secondary);
  ui.space(12);
  if (button(ui, "Log Out", {.kind = ButtonKind::Danger}).clicked()) app.later(app::log_out);
}

}

void toggle(App& app, const Rect& panel) {
  auto& popout = app.state<OwnPopout>();
  popout = popout.panel ? OwnPopout{} : OwnPopout{.panel = panel};
  // Reloaded on opening only; the frames that follow use the answer through `load_orb_balance`.
  if (popout.panel) app::reload(app, routes::orb_balance());  // orbs are earned and spent on the site
}

void close(App& app) {
  app.state<OwnPopout>() = {};
}

void draw(App& app, Context& ctx) {
  auto& popout = app.state<OwnPopout>();
  // The full profile takes the popout's place, so the two are never shown together.
  if (popout.panel && profile::is_full_profile_open(app)) popout = {};
  if (!popout.panel) return;
  if (!app.store()->me) {
    const popout::Popout place{.id = "own_popout",
                               .side = popout::Side::Above,
                               .opener = popout.panel,
                               .width = 300,
                               .frame = frames::popout(16)};
    if (!popout::show(ctx, place, [&](Ui& ui) { draw_way_out(app, ui); })) popout = {};
    return;
  }
  const profile::ShownPerson me = profile::look_up(app, *app.store()->me, {}, profile::Surface::Own);
  // The frame is empty because `draw_contents` paints the card's themed shape itself.
  const popout::Popout place{.id = "own_popout", .side = popout::Side::Above, .opener = popout.panel, .frame = Frame{}};
  // The popout reports here that it should close, for instance after a click outside.
  if (!popout::show(ctx, place, [&](Ui& ui) { draw_contents(app, ui, me, popout); })) popout = {};
}

}
