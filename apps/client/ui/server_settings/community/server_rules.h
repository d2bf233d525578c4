#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "ui/server_settings/community/access_state.h"

namespace ui::server_settings {

// `new_rule` is the text in the field for the next one.
void draw_server_rules(Ui&, AccessState&, std::string& new_rule);
void add_typed_rule(std::vector<std::string>& rules, std::string_view new_rule);  // unless there is nothing, or no room

}
