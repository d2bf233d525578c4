/*
 * Edits one role beside the list of all roles, with one view for display and one for permissions.
 * Both views change a draft belonging to that role, which `save_role` sends and `merge_role`
 * brings together with changes from elsewhere. Saving and deleting first work out the effect on
 * rights and pass a check, and the store changes only when the service has answered. Which view is
 * open, the permission search and the deletions sent are in the shared roles state.
 */
#include "app/toasts.h"
#include "base/merged.h"
#include "base/text/characters.h"
#include "discord/routes/roles.h"
#include "store/permissions.h"
#include "store/roles.h"
#include "style/fonts.h"
#include "ui/server/rights_guard.h"
#include "ui/server_settings/permission_catalogue.h"
#include "ui/server_settings/role_column.h"
#include "ui/server_settings/roles/role_display.h"
#include "ui/server_settings/roles/roles_state.h"
#include "ui/settings_frame/draft.h"
#include "ui/settings_frame/question.h"
#include "ui/settings_frame/requests.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/label.h"
#include "ui/widgets/no_match.h"
#include "ui/widgets/setting_rows.h"
#include "ui/widgets/tabs.h"
#include "ui/widgets/text_fields.h"

namespace ui::server_settings::roles {
namespace {

using routes::RoleEdit, settings_frame::state, settings_frame::target;

// The order matters: @everyone is offered the last entry only.
constexpr Choice<bool> VIEWS[] = {{false, "Display"}, {true, "Permissions"}};

void save_role(App& app, const RoleEdit& saved, const RoleEdit& edited) {
  // A blank name is refused only if it was changed, so it can't block other edits of a role that
  // already has one.
  if (edited.name != saved.name && text::trim(edited.name).empty()) return app::toast_error(app, "Roles need a name.");
  const auto effect = store::change_of_role(app.store(), target(app), edited.id, edited.permissions);
  const auto checked = server::check_rights(app, effect, settings_frame::save_draft);
  // Without a result nothing is sent, and the draft stays as it is. The check was given
  // `save_draft` to run the save again.
  if (!checked) return;
  settings_frame::send(
      app, routes::modify_role(target(app), saved, edited, *checked), "Couldn't save the role: {e}",
      [](App& app, Role role, AsOf as_of) { store::set_role(app.store(), target(app), std::move(role), as_of); });
}

// Each field is merged by itself, so a new name here and a new colour from elsewhere both survive.
// Permissions are merged bit by bit: from 0b0011, adding bit 2 here while bit 1 is taken away
// elsewhere gives 0b0101.
RoleEdit merge_role(const RoleEdit& before, const RoleEdit& edited, const RoleEdit& now) {
  using base::merged;
  // Edits of one role must not be carried over to another.
  if (now.id != before.id) return now;
  return {.id = now.id,
          .name = merged(before.name, edited.name, now.name),
          .color = merged(before.color, edited.color, now.color),
          .permissions = {base::merged_bits(before.permissions.bits, edited.permissions.bits, now.permissions.bits)},
          .hoist = merged(before.hoist, edited.hoist, now.hoist),
          .mentionable = merged(before.mentionable, edited.mentionable, now.mentionable)};
}

void delete_role(App& app, Snowflake guild, Snowflake role) {
  // Server and role are captured by value, because another server may be the target by the time
  // this runs.
  const auto again = [=](App& app) { delete_role(app, guild, role); };
  // Deleting is checked as if the role lost all its permissions.
  const auto checked = server::check_rights(app, store::change_of_role(app.store(), guild, role, {}), again);
  if (!checked) return;
  const routes::Route<> deletion = routes::delete_role(guild, role, *checked);
  // The route is kept so that `is_deleting` can ask about this very request. A new attempt
  // replaces the old route.
  state<RolesState>(app).deletions.insert_or_assign(role, deletion);
  settings_frame::send(app, deletion, "Couldn't delete the role: {e}",
                       [=](App& app, AsOf as_of) { store::remove_role(app.store(), guild, role, as_of); });
}

bool is_deleting(App& app, Snowflake role) {
  const auto& sent = state<RolesState>(app).deletions;
  const auto deletion = sent.find(role);
  // An entry alone isn't enough: it stays in the map after a refusal, when the button has to work
  // again.
  return deletion != sent.end() && settings_frame::is_sending(app, deletion->second);
}

void ask_to_delete(App& app, const Role& role) {
  const settings_frame::Question question{
      .title = i18n::translate_format("Delete '{name}'", {{"name", role.name}}),
      .text = i18n::translate_format("Are you sure you want to delete the {name} role? This action cannot be undone.",
                                     {{"name", role.name}})};
  // Only the IDs are captured, since the role itself may be gone from the store before the
  // question is answered.
  settings_frame::ask(app, question, [guild = target(app), id = role.id](App& app) { delete_role(app, guild, id); });
}

// `changeable`: users can only give or take permissions that they have themselves.
void draw_search_row(Ui& ui, std::string& search, Permissions& permissions, Permissions changeable) {
  const Rect row = ui.allocate({ui.available_width(), 36}).rect;
  // Measured on the translated words, so the search field gets whatever a longer or shorter
  // language leaves.
  const float link_width = text_width(ui, i18n::translate("Clear permissions"), fonts::bold(14)) + 8;
  const Rect link{{row.max.x - link_width, row.min.y}, row.max};
  ui.child({.rect = Rect{row.min, {link.min.x - 8, row.max.y}}, .layout = Layout::row()}, [&](Ui& ui) {
    search_field(
        ui, {.text = search, .id = Id::of("permission_search"), .label = in_field("Search permissions"), .limit = 64});
  });
  ui.child({.rect = link, .layout = Layout::row_from_right(), .enabled = changeable.bits != 0}, [&](Ui& ui) {
    // Clears what the user may change, whether or not the search shows it. With 0b1110 set and
    // 0b0110 changeable, 0b1000 is left.
    if (text_link(ui, "Clear permissions").clicked()) permissions.bits &= ~changeable.bits;
  });
}

void draw_permissions(Ui& ui, std::string& search, Permissions& permissions, Permissions changeable) {
  draw_search_row(ui, search, permissions, changeable);
  // Users who can change nothing have already been told why by `draw_editor`, and administrators
  // have no such limit.
  if (changeable.bits && !changeable.has(ADMINISTRATOR)) {
    ui.space(12);
    description(ui, "You can only change permissions that you have yourself.");
  }
  const text::SearchText query(text::trim(search));
  // The group whose title was drawn last; still null at the end if no permission matched.
  const PermissionGroup* titled = nullptr;
  for (const PermissionGroup& group : permission_groups()) {
    for (const PermissionEntry& entry : group.entries) {
      if (!permission_matches(query, entry)) continue;
      // The title waits for the group's first match, so groups without one leave no empty heading.
      if (std::exchange(titled, &group) != &group) {
        ui.space(24);
        field_label(ui, group.title);
        ui.space(4);
      }
      ui.scope(Id::of("role_permission", entry.permission), [&](Ui& ui) {
        bool on = permissions.has(entry.permission);
        if (toggle_row(ui, entry.label, on, entry.description, changeable.has(entry.permission)))
          set_permission(permissions, entry.permission, on);
      });
      line_below_row(ui);
    }
  }
  if (titled) return;
  ui.space(20);
  no_match(ui, "No permissions match your search.");
}

void draw_editor(App& app, Ui& ui, const Role& role, RoleEdit& edit) {
  auto& roles = state<RolesState>(app);
  // The @everyone role has the same ID as its server.
  const bool is_everyone = role.id == target(app), is_editable = can_edit(app.store(), target(app), role);
  field_label(ui, i18n::translate_format("EDIT ROLE — {name}", {{"name", is_everyone ? "@EVERYONE" : edit.name}}));
  ui.space(4);
  tabs<bool>(ui, roles.shows_permissions, std::span(VIEWS).last(is_everyone ? 1 : 2));
  separator(ui, 0);
  ui.space(20);
  if (!is_editable) {
    note_box(ui, role.managed ? "This role is managed by an integration, so it can't be edited here."
                              : "You can only edit roles below your highest role.");
    ui.space(16);
  }
  if (roles.shows_permissions) {
    // An empty set turns off every switch and the clear link, so a role that can't be edited can
    // still be read.
    const Permissions changeable = is_editable ? store::guild_permissions(app.store(), target(app)) : Permissions{};
    return draw_permissions(ui, roles.permission_search, edit.permissions, changeable);
  }
  draw_role_display(app, ui, role.id, edit, is_editable);
  if (!is_editable) return;
  separator(ui, 16);
  ui.space(12);
  // The button is off while the deletion is under way, so it can't be sent twice.
  const bool is_busy = is_deleting(app, role.id);
  const ButtonLook look{.kind = ButtonKind::Danger, .enabled = !is_busy};
  if (button(ui, is_busy ? "Deleting…" : "Delete Role", look).clicked()) ask_to_delete(app, role);
}

}

void draw_role_editor(App& app, Ui& ui, const Role& role) {
  // The role's ID tells the drafts of different roles apart.
  RoleEdit& edit = settings_frame::draft(app, routes::edit_of(role), save_role, merge_role, role.id);
  // The entries only point at the names, and the column only points at this vector, so both must
  // stay in place until drawing is done.
  std::vector<ColumnEntry> entries;
  for (const Role* each : sorted_roles(app))
    entries.push_back({each->id, each->id == target(app) ? std::string_view("@everyone") : each->name, each->color});
  const auto draw_back = [&](Ui& ui) {
    if (back_button(ui).clicked()) app.later([](App& app) { select(app, {}); });
    ui.space(12);
  };
  const auto clicked = draw_beside_column(ui, {.width = 180, .gap = 24, .entries = entries, .selected = role.id},
                                          draw_back, [&](Ui& ui) { draw_editor(app, ui, role, edit); });
  // Selection changes last, when `role` and `edit` are no longer needed in this frame.
  if (clicked) select(app, clicked);
}

}
