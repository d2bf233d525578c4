/*
 * Tells which settings tabs a user may open for a guild, and opens them.
 */
#pragma once

#include <string_view>
#include <vector>

#include "app/wishes/settings.h"
#include "ui/settings_frame/page.h"

namespace ui::server_settings {

std::vector<wishes::SettingsTab> available_tabs(App&, Snowflake guild);
void open_server_settings(App&, Snowflake guild, std::string_view tab_key = {});

}
