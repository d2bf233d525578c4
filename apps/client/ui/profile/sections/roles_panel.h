#pragma once

#include <vector>

#include "discord/model/role.h"
#include "ui/profile/shown_person.h"

namespace ui::profile {

struct ServerRoles {
  std::vector<const Role*> held;     // by them, highest first
  std::vector<const Role*> addable;  // by me
  bool may_manage = false;
};
ServerRoles roles_of(App&, const ShownPerson&);  // in the server where they are shown

void draw_roles_panel(App&, Ui&, const ShownPerson&, const ServerRoles&);

}
