// clang-format off: one line each, or branches that add some side by side won't merge
#include "ui/server_settings/members/bans_tab.h"
#include "ui/server_settings/window.h"

namespace ui::server_settings {

// The sidebar of a server's settings, from the top. A group without a tab that the user may open doesn't show.
constexpr settings_frame::Entry TABS[] = {
    "EXPRESSION",
    "PEOPLE",
    "APPS",
    "MODERATION",
    BANS_TAB,
    "COMMUNITY",
};

std::span<const settings_frame::Entry> tabs() { return TABS; }

}
