#pragma once

#include <string>

#include "ui/server_settings/community/access_state.h"

namespace ui::server_settings {

void draw_server_rules(Ui&, AccessState&, std::string& new_rule);

}
