#pragma once

#include <map>
#include <optional>
#include <string>
#include <vector>

#include "discord/model/role.h"
#include "discord/routes/route.h"
#include "ui/settings_frame/page.h"

// What the list and the editor of the Roles tab share.
namespace ui::server_settings::roles {

struct RolesState {
  std::optional<Snowflake> selected;  // none: the list shows
  bool shows_permissions = false;
  std::string role_search, permission_search;
  std::map<Snowflake, discord::routes::Call> deletions;  // as sent, by role
};

std::vector<const Role*> sorted_roles(App&);  // the highest first, @everyone last
bool can_edit(const store::Store&, Snowflake guild, const Role&);

// Opens the editor, or with no role the list; unless there are unsaved changes.
void select(App&, std::optional<Snowflake> role);

void draw_role_list(App&, Ui&);
void draw_role_editor(App&, Ui&, const Role&);

}
