/*
 * Shows the dialog that lists the known accounts, with switching, logging out through a small menu
 * per row, and adding another one. `open` sets the state, `draw` shows the dialog in each frame
 * while it is set, and resetting the state closes it. Clicks queue their work with `app.later`, so
 * accounts don't change while the rows are being drawn.
 */
#include "ui/accounts/manage_accounts.h"

#include <optional>

#include "app/account/account_switch.h"
#include "local/accounts.h"
#include "style/fonts.h"
#include "style/legible.h"
#include "style/palette.h"
#include "toolkit/groups.h"
#include "ui/accounts/known_accounts.h"
#include "ui/context_menu/context_menu.h"
#include "ui/widgets/avatar.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/label.h"
#include "ui/widgets/list_rows.h"
#include "ui/widgets/open_layers.h"

namespace ui::accounts::manage_accounts {
namespace {

using discord::model::AccountId;

constexpr float WIDTH = 432;
constexpr std::string_view MENU = "account_menu";

// Lives in the app between frames. Assigning `{}` closes the dialog and forgets the menu's account
// in one step.
struct State {
  bool open = false;
  std::optional<AccountId> menu_of;  // the account whose menu was opened last
};

// Another account is logged out with the dialog left open. For the active one the dialog is closed
// first, because the session it was opened in ends.
void log_out(App& app, const AccountId& account) {
  if (!accounts::is_active(app, account)) return app::log_out_account(app, account);
  app.state<State>() = {};
  app::log_out(app);
}

context_menu::MenuItems menu_items(App& app, const AccountId& account) {
  // The menu asks for its items through a callback. Once the dialog is closed it gets none, so no
  // logout is offered without the row it belongs to.
  if (!app.state<State>().open) return {};
  return {{.label = "Log out", .action = [=](App& app) { log_out(app, account); }, .danger = true}};
}

// True when it was clicked.
bool draw_menu_button(App& app, Ui& ui, const Rect& row, const AccountId& account) {
  const auto& colours = palette::current();
  auto& state = app.state<State>();
  const Rect box = Rect::around({row.max.x - 36, row.center().y}, {40, 40});
  const IconLook look{.glyph = 20,
                      .name = "More",
                      .active = context_menu::is_open(app, MENU) && state.menu_of == account,
                      .fill = Shades{.lit = palette::faint(31)},
                      .ink = Shades{colours.interactive_normal, colours.interactive_hover},
                      .radius = 8};
  // Built from server and user, since the same user id may occur on two servers.
  const Id id = Id::of("account_menu_button", account.server, account.user);
  const Response button = icon_button_at(ui, box, id, icons::MORE, look);
  if (!button.clicked()) return false;
  state.menu_of = account;
  // Captures by value: the account and the box are needed after this row's drawing has ended, and
  // the inner function keeps its own copy for the menu.
  app.later([=](App& app) {
    context_menu::toggle(app, {.id = MENU, .side = popout::Side::Below, .opener = box, .width = 142, .gap = 4},
                         [=](App& app) { return menu_items(app, account); });
  });
  return true;
}

void draw_account(App& app, Ui& ui, const KnownAccount& account) {
  constexpr float AVATAR = 40, TEXT = 64;
  constexpr Colour ACTIVE{94, 180, 121, 255};
  const auto& colours = palette::current();
  const User& user = account.user;
  const bool active = accounts::is_active(app, account.id);
  const Response row = list_row(ui, {.name = user.username,
                                     .height = 64,
                                     .enabled = !active,
                                     .radius = 8,
                                     .fill = Shades{.lit = palette::faint(15)}});
  const Vec2 left{row.rect.min.x, row.rect.center().y};
  paint_avatar(ui, Rect::from_size(left + Vec2{16, -AVATAR / 2}, {AVATAR, AVATAR}), user);
  // With a second line the name moves up by 9 and the line below sits at +10. A sole name stays on
  // the middle.
  const bool has_two_lines = active || !account.server.empty();
  paint_line(ui, left + Vec2{TEXT, has_two_lines ? -9.f : 0.f}, user.username, fonts::bold(16), colours.header_primary,
             WIDTH - TEXT - 72);
  if (active)
    ui.painter().text(left + Vec2{TEXT, 10}, LEFT_CENTER, i18n::translate("Active account"), fonts::bold(14),
                      palette::legible(ACTIVE));
  else
    paint_line(ui, left + Vec2{TEXT, 10}, account.server, fonts::plain(14), colours.header_secondary,
               WIDTH - TEXT - 72);
  // Ties the button that follows to this account, so that it is announced as "More" together with
  // the user's name.
  name_next(ui, user.username, account.server);
  const bool menu_clicked = draw_menu_button(app, ui, row.rect, account.id);
  // The button lies on top of the row, and a click on it mustn't switch the account as well.
  if (!row.clicked() || menu_clicked) return;
  app.later([id = account.id](App& app) {
    // Closes the dialog before the switch, so it doesn't stay open over the other account.
    app.state<State>() = {};
    app::switch_account(app, id);
  });
}

void draw_list(App& app, Ui& ui) {
  const Frame card{.corners = CornerRadii::same(8), .fill = palette::faint(31)};
  card.show(ui, [&](Ui& ui) {
    ui.set_width(WIDTH);
    ui.spacing().y = 0;
    bool is_first = true;
    for (const KnownAccount& account : accounts::known_accounts(app)) {
      // Taken before the row moves the cursor on, so the line falls on the border between two
      // rows. The first row has none above it.
      const Vec2 at = ui.cursor();
      if (!is_first) ui.painter().segment(at + Vec2{16, 0}, at + Vec2{WIDTH - 16, 0}, {1, palette::current().border});
      is_first = false;
      draw_account(app, ui, account);
    }
  });
}

void draw_contents(App& app, Ui& ui) {
  const auto& colours = palette::current();
  ui.spacing().y = 0;
  const Response close =
      close_button_at(ui, Rect::around(ui.cursor() + Vec2{WIDTH - 4, 5}, {32, 32}), Id::of("manage_accounts_close"));
  if (close.clicked()) popout::close(ui);
  label(ui, "Manage Accounts", fonts::bold(20), colours.header_primary);
  ui.space(8);
  label(ui, "Switch accounts, sign in, sign out, go wild.", fonts::plain(16), colours.header_secondary);
  ui.space(20);
  draw_list(app, ui);
  ui.space(20);
  if (button(ui, "Add an account", {.kind = ButtonKind::Neutral, .min_size = {WIDTH, 40}, .text_size = 16}).clicked()) {
    // With the list full the dialog stays open. The request to add is queued in either case.
    if (app.state<::accounts::Saved>().list.size() < ::accounts::MOST) popout::close(ui);
    app.later(app::begin_add_account);
  }
}

}

// Replaces the whole state, so `menu_of` from an earlier visit is dropped too.
void open(App& app) {
  app.state<State>() = {.open = true};
}

void draw(App& app, Context& ctx) {
  constexpr uint8_t DIM = 170;
  auto& state = app.state<State>();
  if (!state.open) return;
  const popout::Popout place{.id = "manage_accounts",
                             .side = popout::Side::Centre,
                             .width = WIDTH + 48,
                             .frame = frames::dialog(24),
                             .dim = DIM};
  if (!popout::show(ctx, place, [&](Ui& ui) { draw_contents(app, ui); })) state = {};
}

}
