#include "ui/accounts/own_popout.h"

#include <algorithm>
#include <optional>

#include "store/store.h"
#include "ui/accounts/own_cards.h"
#include "ui/profile/profile_card.h"
#include "ui/widgets/popout.h"

namespace ui::own_popout {
namespace {

constexpr float WIDTH = 300;

struct OwnPopout {
  std::optional<Rect> panel;  // none: closed
  accounts::OpenMenu menu;
};

void draw_contents(App& app, Ui& ui, const profile::ShownPerson& me, OwnPopout& popout) {
  constexpr float LEAST_HEIGHT = 160, ABOVE = 20;
  const size_t behind = ui.painter().reserve();
  const float most_height = std::max(popout.panel->min.y - ABOVE, LEAST_HEIGHT);
  const Response card = ui.scope([&](Ui& ui) {
    ui.spacing() = {};
    ui.set_width(WIDTH);
    const ScrollArea area{.id = Id::of("own_popout_contents"),
                          .max_size = {WIDTH, most_height},
                          .min_scrolled = {64, most_height},
                          .shrink_x = false};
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
  accounts::draw_open_menu(app, ui, popout.menu);
}

}

void toggle(App& app, const Rect& panel) {
  auto& popout = app.state<OwnPopout>();
  popout = popout.panel ? OwnPopout{} : OwnPopout{.panel = panel};
}

void close(App& app) {
  app.state<OwnPopout>() = {};
}

void draw(App& app, Context& ctx) {
  auto& popout = app.state<OwnPopout>();
  if (!popout.panel || !app.store()->me) return;
  const profile::ShownPerson me = profile::look_up(app, *app.store()->me, {}, profile::Surface::Own);
  const popout::Popout place{.id = "own_popout", .side = popout::Side::Above, .opener = popout.panel, .frame = Frame{}};
  if (!popout::show(ctx, place, [&](Ui& ui) { draw_contents(app, ui, me, popout); })) popout = {};
}

}
