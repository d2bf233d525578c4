/*
 * Draws the bans page of a server's settings: a paged, searchable list and a dialog with the
 * reason for one ban. A click on a row copies its ban into Details, and the dialog is drawn for as
 * long as that copy is there. Revoking closes the dialog at once, sends the removal afterwards and
 * reloads the list when it succeeds. Until then the row stays and shows a spinner.
 */
#include <optional>

#include "base/text/characters.h"
#include "discord/routes/bans.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "ui/server_settings/rights.h"
#include "ui/server_settings/tabs.h"
#include "ui/settings_frame/paged_list.h"
#include "ui/settings_frame/requests.h"
#include "ui/widgets/avatar.h"
#include "ui/widgets/label.h"
#include "ui/widgets/list_rows.h"
#include "ui/widgets/modal.h"

namespace ui::server_settings {
namespace {

using settings_frame::state, settings_frame::target;

constexpr float ROW = 52;

// Holds a copy of the ban, so the open dialog doesn't depend on the list, which may be reloaded
// under it.
struct Details {
  std::optional<Ban> ban;  // none: the dialog is closed
};

void draw_row(App& app, Ui& ui, const Ban& ban) {
  const palette::Palette& colours = palette::current();
  const User& user = *ban.user;
  const std::string_view name = display_name(user);
  const Response row =
      list_row(ui, {.name = name, .height = ROW, .radius = 6, .fill = Shades{.lit = palette::faint(20)}});
  if (row.clicked()) state<Details>(app).ban = ban;

  const float middle = row.rect.center().y;
  const Rect avatar = Rect::around({row.rect.min.x + 26, middle}, {32, 32});
  paint_avatar(ui, avatar, avatar_url(user, 64), name);
  // Painting is held to the row less 4 on each side, so a long name can't run out of it.
  Painter painter = ui.painter_at(row.rect.grown(-4));
  painter.text({avatar.max.x + 12, middle - 9}, LEFT_CENTER, name, fonts::bold(15), colours.header_primary);
  painter.text({avatar.max.x + 12, middle + 10}, LEFT_CENTER, user.username, fonts::plain(13), colours.text_muted);
  // The same route that `revoke` sends, so the spinner lasts as long as the request.
  if (settings_frame::is_sending(app, routes::remove_ban(target(app), user.id)))
    paint_spinner(ui, Rect::around({row.rect.max.x - 20, middle}, {14, 14}));
}

// `id` turns a missing user into a missing id. `row_height` is the ROW that draw_row passes to its
// row; the two have to agree for the list to place its rows.
constexpr settings_frame::ListKind<Ban> BANS{
    .page = routes::bans,
    .page_size = routes::BANS_PER_PAGE,
    .id = [](const Ban& ban) { return ban.user.transform([](const User& user) { return user.id; }); },
    .matches = ban_matches_search,
    .row_height = ROW,
    .draw_row = draw_row,
    .texts = {.search_hint = "Search Bans by User Id or Username",
              .count = "BANS — {n}",
              .empty_title = "No Bans",
              .empty_text = "Members you ban from the member list show up here.",
              .no_match = "No bans match your search."},
};

struct Bans {
  settings_frame::PagedList<Ban> list{BANS};
};

void revoke(App& app, Snowflake user) {
  const auto route = routes::remove_ban(target(app), user);
  // A second revocation of the same ban is dropped while the first is on its way.
  if (settings_frame::is_sending(app, route)) return;
  // The bans are asked for again instead of one row being removed here, so the count and the pages
  // come from the server.
  settings_frame::send(app, route, "Couldn't revoke the ban: {e}",
                       [](App& app) { app::reload(app, routes::bans(target(app))); });
}

void draw_details(App& app, Context& ctx) {
  // A reference to the page's state, so the reset at the end is what closes the dialog.
  std::optional<Ban>& ban = state<Details>(app).ban;
  if (!ban) return;
  const modal::Dialog dialog{
      .id = "ban_details", .title = display_name(*ban->user), .foot = modal::Foot::Strip, .cancel = "Done"};
  const auto answer = modal::show(ctx, dialog, [&](Ui& ui) {
    const Caption reason = text::trim(ban->reason).empty() ? Caption("No reason provided.") : Caption(ban->reason);
    field_label(ui, "BAN REASON");
    label(ui, reason, fonts::plain(15), palette::current().text_normal);
    ui.space(16);
    // The link confirms the dialog, and so tells a revocation from "Done", which only dismisses
    // it.
    if (text_link(ui, "Revoke Ban", palette::current().danger).clicked()) modal::confirm(ui);
  });
  // Put off until after this drawing. The user's id is copied because the next line drops the ban.
  if (answer == modal::Confirmed) app.later([user = ban->user->id](App& app) { revoke(app, user); });
  // "Done", a dismissal and a revocation all close it. If the server then refuses, the ban is
  // still in the list.
  if (answer != modal::Open) ban.reset();
}

void draw_bans_tab(App& app, Ui& ui) {
  page_title(ui, "Bans");
  description(ui, "Bans by default are by account and IP. A user can circumvent an IP ban by using a proxy.");
  ui.space(16);
  state<Bans>(app).list.draw(app, ui);
  draw_details(app, ui.ctx());
}

}

// Leaving calls `forget` on the list; a search typed before is still in force on return, as the
// tab's tests expect.
constexpr settings_frame::Page BANS_TAB{
    .key = "BANS", .title = "Bans", .is_allowed = has_any<BAN_MEMBERS>, .draw = draw_bans_tab, .left = [](App& app) {
      state<Bans>(app).list.forget(app);
    }};

}
