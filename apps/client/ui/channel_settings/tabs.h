#pragma once

#include <span>

#include "ui/settings_frame/page.h"

// The tabs of a channel's settings. tabs.cpp puts them into the sidebar.
namespace ui::channel_settings {

std::span<const settings_frame::Entry> tabs();

extern const settings_frame::Page DELETE_ENTRY;
extern const settings_frame::Page OVERVIEW_TAB;
extern const settings_frame::Page PERMISSIONS_TAB;

}
