/*
 * Chooses on each draw between the role list and the editor of one role, and holds the rules for
 * order, rights and selection that both share. The selection is an id looked up afresh in the
 * guild, so a role that disappears leads back to the list.
 */
#include <algorithm>
#include <tuple>

#include "app/toasts.h"
#include "store/guilds.h"
#include "ui/server_settings/loaded_lists.h"
#include "ui/server_settings/rights.h"
#include "ui/server_settings/roles/roles_state.h"
#include "ui/server_settings/tabs.h"
#include "ui/settings_frame/draft.h"

namespace ui::server_settings::roles {
namespace {

using settings_frame::state, settings_frame::target;

void draw_roles_tab(App& app, Ui& ui) {
  const Guild* guild = store::guild(app.store(), target(app));
  if (!guild) return;
  auto& roles = state<RolesState>(app);
  const auto selected = std::ranges::find(guild->roles, roles.selected, &Role::id);
  if (selected != guild->roles.end()) return draw_role_editor(app, ui, *selected);
  // The exchange clears the selection at once, so the message appears a single time. It is left
  // out if nothing was edited or if the user sent the deletion from here.
  if (const auto gone = std::exchange(roles.selected, {})) {
    const auto& draft = settings_frame::draft_slot(app);
    if (draft && draft->is_changed() && !roles.deletions.contains(*gone)) app::toast(app, EDITED_IS_DELETED);
    settings_frame::discard_draft(app);
  }
  draw_role_list(app, ui);
}

}

// @everyone is exempt from the rank check; managed roles can't be edited whatever the rank.
bool can_edit(const store::Store& store, Snowflake guild, const Role& role) {
  return !role.managed && store::guild_permissions(store, guild).has(MANAGE_ROLES) &&
         (role.id == guild || store::outranks_role(store, guild, role));
}

// The guild must be in the store, as draw_roles_tab makes sure before it draws.
std::vector<const Role*> sorted_roles(App& app) {
  std::vector<const Role*> sorted;
  for (const Role& role : store::guild(app.store(), target(app))->roles) sorted.push_back(&role);
  std::ranges::sort(sorted, {}, [guild = target(app)](const Role* role) {
    // False sorts before true, which puts @everyone last. Positions 1, 3, 2 become -1, -3, -2 and
    // so come out as 3, 2, 1; equal positions fall back to the lower id.
    return std::tuple(role->id == guild, -int64_t(role->position), role->id);
  });
  return sorted;
}

void select(App& app, std::optional<Snowflake> role) {
  // The selection changes inside the callback, so it stays as it is if leave holds the user back
  // over unsaved edits.
  settings_frame::leave(app, [=](App& app) {
    auto& roles = state<RolesState>(app);
    roles.selected = role;
    if (role == target(app)) roles.shows_permissions = true;
    settings_frame::scroll_to_top(app);
  });
}

}

namespace ui::server_settings {

constexpr settings_frame::Page ROLES_TAB{.key = "ROLES",
                                         .title = "Roles",
                                         .is_allowed = has_any<MANAGE_ROLES>,
                                         .draw = roles::draw_roles_tab,
                                         .reselected = [](App& app) { roles::select(app, {}); }};

}
