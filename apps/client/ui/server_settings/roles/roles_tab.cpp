#include "ui/server_settings/roles/roles_tab.h"

#include <algorithm>
#include <tuple>

#include "app/toasts.h"
#include "discord/routes/roles.h"
#include "store/guilds.h"
#include "ui/server_settings/loaded_lists.h"
#include "ui/server_settings/rights.h"
#include "ui/server_settings/roles/roles_state.h"
#include "ui/settings_frame/draft.h"
#include "ui/settings_frame/requests.h"
#include "ui/widgets/label.h"
#include "ui/widgets/load_placeholder.h"

namespace ui::server_settings::roles {
namespace {

using settings_frame::state, settings_frame::target;

struct Followed {
  std::optional<uint32_t> revision;  // of the store's guilds, when the roles were last taken
};

// The newer source counts: the service's answer, which is emptied as it is taken, or the store when that changes.
void follow_roles(App& app, const Guild& guild, std::vector<Role>& loaded) {
  const uint32_t revision = app.store()->revisions.guilds;
  if (std::exchange(state<Followed>(app).revision, revision) == revision && loaded.empty()) return;
  std::vector<Role>& sorted = state<RolesState>(app).sorted = loaded.empty() ? guild.roles : std::exchange(loaded, {});
  std::ranges::sort(
      sorted, {}, [&](const Role& role) { return std::tuple(role.id == guild.id, -int64_t(role.position), role.id); });
}

void draw_roles_tab(App& app, Ui& ui) {
  const Guild* guild = store::guild(app.store(), target(app));
  if (!guild) return;
  const auto loaded = settings_frame::load(app, routes::roles(guild->id));
  if (!loaded) page_title(ui, "Roles");
  if (not_loaded(ui, loaded)) return;
  follow_roles(app, *guild, *loaded);

  auto& roles = state<RolesState>(app);
  const auto selected = std::ranges::find(roles.sorted, roles.selected, &Role::id);
  if (selected != roles.sorted.end()) return draw_role_editor(app, ui, *selected);
  if (const auto gone = std::exchange(roles.selected, {})) {
    const auto& draft = settings_frame::draft_slot(app);
    if (draft && draft->is_changed() && !roles.deletions.contains(*gone)) app::toast(app, EDITED_IS_DELETED);
    settings_frame::discard_draft(app);
  }
  draw_role_list(app, ui);
}

}

bool can_edit(const store::Store& store, Snowflake guild, const Role& role) {
  return !role.managed && store::guild_permissions(store, guild).has(MANAGE_ROLES) &&
         (role.id == guild || role.position < store::my_top_role_position(store, guild));
}

void select(App& app, std::optional<Snowflake> role) {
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
