/*
 * Draws the two cards of rows in the user's own popout and the menu that one of those rows opens
 * beside itself. `draw_own_cards` must run first in a frame: its rows decide, from pointer and
 * keys, which menu is open, and write its place, title and opener into the shared `OpenMenu`.
 * `draw_open_menu` then reads these and places the menu. The state lasts between frames, so a menu
 * stays open until another row, or the closing of the popout, changes it.
 */
#include "ui/accounts/own_cards.h"

#include <utility>

#include "app/account/own_status.h"
#include "app/people/profiles.h"
#include "app/toasts.h"
#include "app/wishes/badges.h"
#include "app/wishes/settings.h"
#include "store/store.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "text/format/number_texts.h"
#include "text/format/service_labels.h"
#include "toolkit/keyboard.h"
#include "toolkit/rows.h"
#include "ui/accounts/account_switcher.h"
#include "ui/accounts/orbs_menu.h"
#include "ui/accounts/own_popout.h"
#include "ui/accounts/status_picker.h"
#include "ui/widgets/avatar.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/input_queries.h"
#include "ui/widgets/list_rows.h"
#include "ui/widgets/open_layers.h"
#include "ui/widgets/popout.h"

namespace ui::accounts {
namespace {

// Describes one row. A row with a menu names it in `opens`; the others act through the result of
// `draw_entry`.
struct Entry {
  const char* icon = "";
  std::string_view status{};  // its dot in place of the icon
  Caption caption{};
  OpenMenu::Which opens = OpenMenu::None;
};

Colour quiet() {
  const auto& colours = palette::current();
  return colours.light ? colours.header_secondary : Colour{181, 186, 193, 255};
}

// A separate id for each menu keeps what the toolkit remembers about one layer apart from the
// others.
Id menu_id(OpenMenu::Which which) {
  return Id::of("own_popout_menu", which);
}

// True when it was clicked. Resting on a row opens its menu and closes that of another.
bool draw_entry(Ui& ui, OpenMenu& menu, const Entry& entry) {
  // Read before this frame's input is handled, so the highlight follows a change one frame later.
  const bool is_open = entry.opens != OpenMenu::None && menu.which == entry.opens;
  const Response row = list_row(ui, {.name = entry.caption.shown(),
                                     .height = 32,
                                     .selected = is_open,
                                     .radius = 8,
                                     .fill = Shades{.lit = palette::faint(41)},
                                     .selected_fill = palette::faint(41)});
  if (entry.opens != OpenMenu::None)
    row.describe(WidgetNode::Button, entry.caption.shown(), is_open ? "expanded" : "collapsed");
  const Rect& rect = row.rect;
  const float middle = rect.center().y;
  if (!entry.status.empty())
    paint_presence_dot(ui.painter(), {rect.min.x + 16, middle}, 5, entry.status, palette::current().bg_window);
  else
    paint_icon(ui.painter(), {rect.min.x + 16, middle}, entry.icon, 16, quiet());
  ui.painter().text({rect.min.x + 32, middle}, LEFT_CENTER, entry.caption.shown(), fonts::medium(14), quiet());
  if (entry.opens != OpenMenu::None) paint_icon(ui.painter(), {rect.max.x - 16, middle}, icons::SUBMENU, 16, quiet());
  const InputState& input = ui.ctx().input();
  // While the pointer is on its way from the open row to its menu it may cross other rows.
  // `keeps_open` holds them back then, so the menu isn't swapped before the pointer gets there.
  const bool is_pointed_at = row.hovered() && (is_open || !menu::keeps_open(ui.ctx(), menu.way, menu_id(menu.which)));
  if (is_pointed_at) menu.way.left_row_at = input.pointer.interact_pos.value_or(rect.center());
  // Entering by keyboard needs the focus. The order of the conditions matters: Right is consumed
  // only by the focused row, and only if that row has a menu.
  const bool is_entered =
      entry.opens != OpenMenu::None && row.has_focus() && (row.clicked() || ui.input().consume(Key::ArrowRight));
  if (row.clicked() || is_entered) menu.way.last_key = input.time;
  // A row without a menu sets None here, which closes the menu of another row.
  if (is_pointed_at || row.clicked() || is_entered) menu.which = entry.opens;
  // Filled once, by the first row drawn, and used as the target of Down.
  if (!menu.first.value) menu.first = row.id;
  // Updated in each frame, so the menu follows its row if that moves. Plain rows get here too
  // while no menu is open, but `draw_open_menu` returns before it reads the values.
  if (menu.which == entry.opens) {
    menu.opener = row.id;
    menu.beside = {rect.max.x, rect.min.y};
    menu.title = entry.caption.shown();
    // Only adds the wish: a row that wasn't entered mustn't erase it before `draw_open_menu` has
    // used it.
    menu.takes_focus |= is_entered;
  }
  return row.clicked();
}

void draw_line(Ui& ui) {
  const Rect line = ui.allocate({ui.available_width(), 18}).rect;
  const float middle = line.min.y + 8.5f;
  ui.painter().segment({line.min.x + 4, middle}, {line.max.x - 4, middle}, {1, palette::current().border});
}

void card(Ui& ui, Body body) {
  const Frame frame{.inner = Margin::same(8), .corners = CornerRadii::same(8), .fill = palette::faint(31)};
  frame.show(ui, [&](Ui& ui) {
    ui.set_width(ui.available_width());
    ui.spacing().y = 0;
    body(ui);
  });
}

// A profile that isn't found counts as having no badges, so the row may appear later.
bool has_badges(App& app) {
  const auto& me = app.store()->me;
  const UserProfile* profile = me ? app::find_profile(app, me->id) : nullptr;
  return profile && !profile->badges.empty();
}

void edit_profile(App& app) {
  own_popout::close(app);
  wishes::OpenUserSettings{"PROFILES"}(app);
}

void copy_own_id(App& app) {
  app.ctx().copy_text(to_string(app.store()->me->id));
  app::toast(app, "User ID copied.");
  own_popout::close(app);
}

}

void draw_own_cards(App& app, Ui& ui, OpenMenu& menu) {
  const std::string status = app::own_status(app);
  const Rows rows(ui, {.id = Id::of("own_rows")});
  // As in any menu, Down leads to the first row if nothing has the focus.
  if (!ui.ctx().focused() && open_layers::is_front(ui.ctx(), ui.layer().id) && ui.input().consume(Key::ArrowDown))
    ui.ctx().request_focus(menu.first);
  card(ui, [&](Ui& ui) {
    if (draw_entry(ui, menu, {.icon = icons::EDIT, .caption = "Edit Profile"})) app.later(edit_profile);
    draw_line(ui);
    draw_entry(ui, menu,
               {.status = status == "invisible" ? "offline" : std::string_view(status),
                .caption = Caption(format::status_label(status)),
                .opens = OpenMenu::Status});
    if (has_badges(app)) {
      draw_line(ui);
      if (draw_entry(ui, menu, {.icon = icons::BADGES, .caption = "Badges"})) app.later(wishes::OpenBadgePage{});
    }
    // The row is there from the start. Otherwise the others would move under the pointer when the balance arrives.
    const auto orbs = load_orb_balance(app);
    // The row is left out if the request failed. While it is awaited the row shows "…" and opens
    // nothing, as there is no balance to show yet.
    if (orbs || is_orb_balance_awaited(app)) {
      draw_line(ui);
      const std::string balance = i18n::translate_format("{n} Orbs", {{"n", orbs ? format::thousands(*orbs) : "…"}});
      draw_entry(ui, menu, {.icon = icons::ORBS, .caption = balance, .opens = orbs ? OpenMenu::Orbs : OpenMenu::None});
    }
  });
  card(ui, [&](Ui& ui) {
    draw_entry(ui, menu, {.icon = icons::SWITCH_ACCOUNTS, .caption = "Switch Accounts", .opens = OpenMenu::Accounts});
    draw_line(ui);
    if (draw_entry(ui, menu, {.icon = icons::COPY_ID, .caption = "Copy User ID"})) app.later(copy_own_id);
  });
}

// Called after the cards, whose rows have set `beside`, `title` and `opener` for this frame.
void draw_open_menu(App& app, Ui& popout, OpenMenu& menu) {
  if (menu.which == OpenMenu::None) return;
  const bool is_status = menu.which == OpenMenu::Status, is_orbs = menu.which == OpenMenu::Orbs;
  const Area area{.id = menu_id(menu.which),
                  .order = Order::Foreground,
                  .pos = menu.beside + (is_orbs ? Vec2{16, -16} : Vec2{12, -8}),
                  .constrain = true};
  Frame frame = frames::popout(is_orbs ? 16 : 8);
  if (is_status) frame.corners = CornerRadii::same(6);
  if (is_orbs) frame.fill = palette::current().bg_window;
  const Response shown = area.show(popout.ctx(), [&](Ui& ui) {
    name_layer(ui, is_orbs ? WidgetDetails::Dialog : WidgetDetails::Menu, menu.title);
    frame.show(ui, [&](Ui& ui) {
      ui.spacing().y = 0;
      if (is_orbs) return draw_orbs_menu(app, ui);
      is_status ? draw_status_picker(app, ui) : draw_account_switcher(app, ui);
    });
  });
  Context& ctx = popout.ctx();
  // Clears the flag while reading it, so the focus moves into the menu once and not in each frame.
  if (std::exchange(menu.takes_focus, false)) step_focus(ctx, shown.layer, false);
  // The orbs popout is a dialog rather than a menu, so the arrow keys are left alone there.
  if (!is_orbs && focused_layer(ctx) == shown.layer) {
    walk_with_arrows(ctx, shown.layer);
    // Left undoes what Right did: the focus goes back to the row that opened the menu.
    if (ctx.input().consume(Key::ArrowLeft)) ctx.request_focus(menu.opener);
  }
  // The menu lies beside the popout. Without this a click in it would count as one outside and
  // close the popout.
  open_layers::count_as_inside(popout, shown.rect);
}

}
