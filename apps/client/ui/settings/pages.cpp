// clang-format off: one line each, or branches that add some side by side won't merge
#include "ui/settings/appearance/appearance_page.h"
#include "ui/settings/plugins_page.h"
#include "ui/settings/themes_page.h"
#include "ui/settings/window.h"

namespace ui::settings {

// The sidebar of the user's settings, from the top. A group without pages doesn't show.
constexpr settings_frame::Entry PAGES[] = {
    "Account",
    "Payments",
    "App",
    APPEARANCE_PAGE,
    "Extras",
    PLUGINS_PAGE,
    THEMES_PAGE,
    LOG_OUT,
};

std::span<const settings_frame::Entry> pages() { return PAGES; }

}
