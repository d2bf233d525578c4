/*
 * Draws the page that lists a server's roles: a card for the role that applies to everybody, a
 * search field beside the create button, and a table of the other roles. A click on the card or on
 * a row goes through select, which changes the selection in RolesState; the tab then draws the
 * editor in place of this page. The search text lives in the same state, so it outlasts the single
 * frame in which these functions run. Member counts come from a request of their own, so the rows
 * must also make sense without them.
 */
#include "app/pages.h"
#include "base/json/value.h"
#include "base/text/characters.h"
#include "base/text/search_text.h"
#include "discord/model/lenient.h"
#include "discord/routes/roles.h"
#include "store/roles.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "toolkit/keyboard.h"
#include "ui/server_settings/role_column.h"
#include "ui/server_settings/roles/role_display.h"
#include "ui/server_settings/roles/roles_state.h"
#include "ui/server_settings/row_table.h"
#include "ui/settings_frame/paged_list.h"
#include "ui/settings_frame/requests.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/fitted_caption.h"
#include "ui/widgets/focus_at_end.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/label.h"
#include "ui/widgets/list_rows.h"
#include "ui/widgets/no_match.h"
#include "ui/widgets/text_fields.h"

namespace ui::server_settings::roles {
namespace {

using settings_frame::state, settings_frame::target;

// Both draw_row and visible_rows use this height, so that rows are laid out with the same spacing
// they allocate.
constexpr float ROW = 50;
constexpr float MEMBERS_COLUMN = 170;  // from the right

// The flag is shared by all roles and keeps its last value, and select can turn it on but not off.
// Without the reset, a role clicked in the list could open on its permissions because the previous
// one did.
void open_display(App& app, Snowflake role) {
  select(app, role);
  state<RolesState>(app).shows_permissions = false;
}

// Sends the request and leaves the rest to `created`, which gets the role that the server answered
// with.
void create_role(App& app) {
  const auto created = [](App& app, Role role, AsOf as_of) {
    // The id and name are copied here because the role is moved into the store before they are
    // needed.
    const Snowflake id = role.id;
    const std::string name = role.name;
    // The store has to know the role before it is selected: draw_roles_tab looks the selected id
    // up among the guild's roles and drops the selection if it isn't there.
    store::set_role(app.store(), target(app), std::move(role), as_of);
    app::reload(app, routes::role_member_counts(target(app)));
    // The user may have opened another role while the request was under way. That editor then
    // stays, and the new role just joins the list.
    if (state<RolesState>(app).selected) return;
    open_display(app, id);
    // Typing replaces the new role's name, unless the user is typing elsewhere.
    if (!is_typing(app.ctx())) focus_to_replace(app.ctx(), role_name_field(id), name);
  };
  settings_frame::send(app, routes::create_role(target(app)), "Couldn't create a role: {e}", created);
}

void draw_default_permissions(App& app, Ui& ui) {
  const palette::Palette& colours = palette::current();
  const std::string_view title = i18n::translate("Default Permissions");
  const Response card =
      list_row(ui, {.name = title, .height = 68, .radius = 8, .fill = Shades{palette::faint(15), palette::faint(31)}});
  const Vec2 left{card.rect.min.x, card.rect.center().y};
  // Of these 100, 68 lie to the left of the text and 32 to its right. The chevron is 12 wide and
  // centred 20 from the edge, so it begins 26 from it and a gap of 6 remains.
  const float room = card.rect.width() - 100;
  ui.painter().circle(left + Vec2{34, 0}, 20, palette::faint(41));
  paint_icon(ui.painter(), left + Vec2{34, 0}, icons::PEOPLE, 18, colours.header_primary);
  paint_line(ui, left + Vec2{68, -10}, title, fonts::bold(16), colours.header_primary, room);
  paint_fitted_caption(ui, left + Vec2{68, 11}, LEFT_CENTER,
                       i18n::translate("@everyone · applies to all server members"), fonts::plain(13),
                       colours.text_muted, room);
  paint_icon(ui.painter(), {card.rect.max.x - 20, left.y}, icons::CHEVRON_RIGHT, 12, colours.interactive_normal);
  // The @everyone role has the same id as its guild, so the target is also the role to select. For
  // this id select opens the permissions, which is why open_display isn't used.
  if (card.clicked()) select(app, target(app));
}

void draw_search_row(App& app, Ui& ui) {
  // Asks about the same route that create_role sends, so the button stays disabled until that
  // request is over and a second click can't make a second role.
  const bool is_creating = settings_frame::is_sending(app, routes::create_role(target(app)));
  const Rect row = ui.allocate({ui.available_width(), 36}).rect;
  const Rect button{{row.max.x - 132, row.min.y}, row.max};
  ui.child({.rect = Rect{row.min, {button.min.x - 8, row.max.y}}, .layout = Layout::row()}, [&](Ui& ui) {
    search_field(ui, {.text = state<RolesState>(app).role_search,
                      .id = Id::of("role_search"),
                      .label = in_field("Search Roles"),
                      .limit = 100});
  });
  if (button_at(ui, button, Id::of("create_role"), is_creating ? "Creating…" : "Create Role", {.enabled = !is_creating})
          .clicked())
    app.later(create_role);
}

// `count` is the number of roles before the search narrows them, and `is_counting` says that the
// member counts are still awaited.
void draw_titles(Ui& ui, size_t count, bool is_counting) {
  const Rect row = ui.allocate({ui.available_width(), 26}).rect;
  const auto write = [&](float x, std::string_view title) {
    return ui.painter().text({x, row.center().y}, LEFT_CENTER, title, fonts::bold(12),
                             palette::current().header_secondary);
  };
  write(row.min.x, i18n::translate_format("ROLES — {n}", {{"n", count}}));
  // The painted rectangle is kept because the width of the title depends on the translation; the
  // spinner goes 8 to the right of wherever it ends.
  const Rect members = write(row.max.x - MEMBERS_COLUMN, i18n::translate("MEMBERS"));
  if (is_counting) paint_spinner(ui, Rect::around({members.max.x + 14, row.center().y}, {12, 12}));
  paint_rule_below(ui, row);
}

// Without a value for `members` the row shows no number at all, so an unknown count can't be
// mistaken for zero.
void draw_row(App& app, Ui& ui, const Role& role, std::optional<uint64_t> members) {
  const palette::Palette& colours = palette::current();
  const Response row = list_row(
      ui, {.name = role.name, .height = ROW, .radius = 6, .inset = {0, 2}, .fill = Shades{.lit = palette::faint(15)}});
  const float left = row.rect.min.x, right = row.rect.max.x, middle = row.rect.center().y;
  Painter& painter = ui.painter();
  paint_icon(painter, {left + 18, middle}, icons::SHIELD, 16, role_colour(role.color));
  // In a row 700 wide the name gets 460 and ends at 500 at the latest. The lock then covers 508 to
  // 520, just before the members column at 530.
  const Rect name = paint_line(ui, {left + 40, middle}, role.name, fonts::bold(15), colours.header_primary,
                               row.rect.width() - MEMBERS_COLUMN - 70);
  if (!can_edit(app.store(), target(app), role))
    paint_icon(painter, {name.max.x + 14, middle}, icons::LOCK, 12, colours.text_muted);
  if (members) {
    paint_icon(painter, {right - MEMBERS_COLUMN + 6, middle}, icons::PERSON, 13, colours.interactive_normal);
    painter.text({right - MEMBERS_COLUMN + 20, middle}, LEFT_CENTER, std::to_string(*members), fonts::plain(14),
                 colours.text_normal);
  }
  // The pencil is only painted and takes no clicks itself; the whole row is the button. A locked
  // role opens too, and can then be looked at.
  painter.circle({right - 22, middle}, 16, palette::faint(is_lit(row) ? 51 : 31));
  paint_icon(painter, {right - 22, middle}, icons::EDIT, 13, colours.interactive_normal);
  paint_rule_below(ui, row.rect);
  if (row.clicked()) open_display(app, role.id);
}

void draw_table(App& app, Ui& ui) {
  const auto& roles = state<RolesState>(app);
  const text::SearchText query(text::trim(roles.role_search));
  std::vector<const Role*> found;
  size_t count = 0;
  for (const Role* role : sorted_roles(app)) {
    // @everyone has its card above the table, so it is neither listed nor counted.
    if (role->id == target(app)) continue;
    ++count;
    if (query.is_in(role->name)) found.push_back(role);
  }

  const auto members = settings_frame::load(app, routes::role_member_counts(target(app)));
  // Counting ends with an answer or with an error, so a failed request doesn't leave the spinner
  // turning.
  draw_titles(ui, count, !members && !members.error);
  settings_frame::visible_rows(ui, found.size(), ROW, [&](Ui& ui, size_t row) {
    // The answer is keyed by role id written as text, hence the conversion. Until it arrives, rows
    // are drawn without a count.
    draw_row(app, ui, *found[row], members ? taken<uint64_t>((*members)[to_string(found[row]->id)]) : std::nullopt);
  });
  if (!found.empty()) return;
  ui.space(16);
  // `count` ignores the search, so zero means that the server has no roles besides @everyone,
  // while a higher number means that the search hid them.
  no_match(ui, count == 0 ? "No roles yet. Create one to get started." : "No roles match your search.");
}

}

void draw_role_list(App& app, Ui& ui) {
  page_title(ui, "Roles");
  description(ui, "Use roles to group your server members and assign permissions.");
  ui.space(16);
  draw_default_permissions(app, ui);
  ui.space(20);
  draw_search_row(app, ui);
  ui.space(8);
  description(ui, "Members use the colour of the highest role they have on this list.");
  ui.space(16);
  draw_table(app, ui);
}

}
