#pragma once

#include <span>
#include <string_view>
#include <vector>

#include "app/wishes/settings.h"
#include "ui/settings_frame/page.h"

namespace ui::server_settings {

std::span<const settings_frame::Entry> tabs();  // the table in tabs.cpp

std::vector<wishes::SettingsTab> available_tabs(App&, Snowflake guild);
void open_server_settings(App&, Snowflake guild, std::string_view tab_key = {});

}
