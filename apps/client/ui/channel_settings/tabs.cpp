// clang-format off: one line each, or branches that add some side by side won't merge
#include "ui/channel_settings/tabs.h"
#include "ui/server_settings/tabs.h"

namespace ui::channel_settings {

// The sidebar of a channel's settings, from the top.
constexpr settings_frame::Entry TABS[] = {
    OVERVIEW_TAB,
    PERMISSIONS_TAB,
    server_settings::CHANNEL_INVITES_TAB,
    DELETE_ENTRY,
};

std::span<const settings_frame::Entry> tabs() { return TABS; }

}
