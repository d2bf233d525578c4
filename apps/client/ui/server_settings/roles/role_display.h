#pragma once

#include <optional>
#include <string_view>

#include "discord/routes/roles.h"
#include "ui/settings_frame/page.h"

namespace ui::server_settings::roles {

// The role editor's "Display": name, colour, and how the role's members are listed and mentioned.
void draw_role_display(App&, Ui&, discord::model::Snowflake role, discord::routes::RoleEdit&, bool enabled);

Id role_name_field(discord::model::Snowflake role);

std::optional<uint32_t> colour_from_hex(std::string_view typed);  // "#1abc9c", "fff"

}
