/*
 * Draws the list of accounts for the user's own popout: a row with a radio role for each known
 * account, a dividing line, and a last row that leads to the dialog for managing them. Drawing
 * itself switches nothing. A click hands a function to `app.later`, which closes the popout first
 * and then switches the account or opens the dialog.
 */
#include "ui/accounts/account_switcher.h"

#include "app/account/account_switch.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "ui/accounts/known_accounts.h"
#include "ui/accounts/manage_accounts.h"
#include "ui/accounts/own_popout.h"
#include "ui/widgets/avatar.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/list_rows.h"
#include "ui/widgets/painted_shapes.h"

namespace ui::accounts {
namespace {

constexpr float WIDTH = 202;

Response draw_row(Ui& ui, float height, std::string_view name) {
  return list_row(ui, {.name = name, .height = height, .fill = Shades{.lit = palette::faint(41)}});
}

void draw_account(App& app, Ui& ui, const KnownAccount& account) {
  constexpr float AVATAR = 24, MARK_ROOM = 40;
  const User& user = account.user;
  const bool is_current = is_active(app, account.id);
  const Response row = draw_row(ui, 40, user.username);
  row.describe(WidgetNode::Radio, user.username, is_current ? "on" : "off");
  const Vec2 left{row.rect.min.x, row.rect.center().y};
  paint_avatar(ui, Rect::from_size(left + Vec2{8, -AVATAR / 2}, {AVATAR, AVATAR}), user);
  // With a server line the name sits 8 above the row's middle and the server 8 below it. Without
  // one the name stays on the middle.
  const float lift = account.server.empty() ? 0 : 8;
  // Both lines get 202 - 40 - 40 = 122 of width. A full line thus ends at 162 and the mark's
  // centre lies at 179, still inside the row.
  const Rect name = paint_line(ui, left + Vec2{40, -lift}, user.username, fonts::plain(14),
                               palette::current().header_primary, WIDTH - 40 - MARK_ROOM);
  const Rect server = paint_line(ui, left + Vec2{40, lift}, account.server, fonts::plain(12),
                                 palette::current().header_secondary, WIDTH - 40 - MARK_ROOM);
  if (is_current) {
    const Vec2 mark{std::max(name.max.x, server.max.x) + 17, left.y};
    ui.painter().circle(mark, 8.25f, palette::current().accent);
    paint_check_mark(ui.painter(), mark, 15, palette::WHITE);
  }
  // The id is copied, since `account` belongs to a list that is gone once the loop ends.
  if (row.clicked())
    app.later([id = account.id](App& app) {
      own_popout::close(app);
      // Asked again when the function runs. A click on the current account just closes the popout.
      if (!is_active(app, id)) app::switch_account(app, id);
    });
}

}

void draw_account_switcher(App& app, Ui& ui) {
  const auto& colours = palette::current();
  ui.set_width(WIDTH);
  for (const KnownAccount& account : known_accounts(app)) draw_account(app, ui, account);
  const Rect line = ui.allocate({WIDTH, 17}).rect;
  ui.painter().segment({line.min.x, line.min.y + 7.5f}, {line.max.x, line.min.y + 7.5f}, {1, colours.border});
  const std::string_view caption = i18n::translate("Manage Accounts");
  const Response manage = draw_row(ui, 34, caption);
  ui.painter().text({manage.rect.min.x + 8, manage.rect.center().y}, LEFT_CENTER, caption, fonts::medium(14),
                    colours.header_primary);
  if (manage.clicked())
    app.later([](App& app) {
      own_popout::close(app);
      manage_accounts::open(app);
    });
}

}
