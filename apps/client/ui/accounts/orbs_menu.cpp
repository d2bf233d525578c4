/*
 * Shows the user's orb balance with two shortcuts to home pages, and offers the balance to other
 * parts of the popout. Both query functions load the same route and read different sides of the
 * answer: the number, or whether there is still something to wait for.
 */
#include "ui/accounts/orbs_menu.h"

#include "app/navigation.h"
#include "app/pages.h"
#include "base/json/value.h"
#include "discord/routes/commerce.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "text/format/number_texts.h"
#include "ui/accounts/own_popout.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/quest_pieces.h"

namespace ui::accounts {
namespace {

constexpr float WIDTH = 308, GAP = 12;

void draw_balance(Ui& ui, uint64_t orbs) {
  const Rect row = ui.allocate({WIDTH, 40}).rect;
  paint_orb(ui.painter(), {row.min.x + 17, row.center().y}, 16);
  ui.painter().text({row.min.x + 44, row.center().y}, LEFT_CENTER, format::thousands(orbs), fonts::bold(32),
                    palette::current().header_primary);
}

void draw_shortcut(App& app, Ui& ui, const char* icon, const Caption& title, app::HomePage page) {
  const ButtonLook look{.kind = ButtonKind::Neutral,
                        .min_size = {(WIDTH - GAP) / 2, 40},
                        .icon = icon,
                        .icon_room = 26,
                        .text_size = 16,
                        .bold = false};
  if (!button(ui, title, look).clicked()) return;
  app.later([page](App& app) {
    // The popout is closed first, so it doesn't cover the page that opens.
    own_popout::close(app);
    app::open_home_page(app, page);
  });
}

}

std::optional<uint64_t> load_orb_balance(App& app) {
  const auto answer = app::load(app, routes::orb_balance());
  return answer ? (*answer)["balance"].integer() : std::nullopt;
}

// A failed request has an error and no answer, so it no longer counts as awaited.
bool is_orb_balance_awaited(App& app) {
  const auto answer = app::load(app, routes::orb_balance());
  return !answer && !answer.error;
}

void draw_orbs_menu(App& app, Ui& ui) {
  // Falls back to 0 if the balance isn't there in this frame.
  draw_balance(ui, load_orb_balance(app).value_or(0));
  ui.space(16);
  ui.row([&](Ui& ui) {
    ui.spacing().x = GAP;
    draw_shortcut(app, ui, icons::QUESTS, "Quests", app::HomePage::Quests);
    draw_shortcut(app, ui, icons::SHOP, "Shop", app::HomePage::Shop);
  });
}

}
