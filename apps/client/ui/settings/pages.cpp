// clang-format off: one line each, or branches that add some side by side won't merge
#include "ui/process_viewer/process_viewer.h"
#include "ui/settings/pages.h"

namespace ui::settings {

// The sidebar of the user's settings, from the top. A group without pages doesn't show.
constexpr settings_frame::Entry PAGES[] = {
    "Account",
    ACCOUNT_PAGE,
    PROFILES_PAGE,
    PRIVACY_PAGE,
    MESSAGING_PAGE,
    NOTIFICATIONS_PAGE,
    "Payments",
    BOOSTS_PAGE,
    SUBSCRIPTIONS_PAGE,
    GIFTS_PAGE,
    BILLING_PAGE,
    "App",
    VOICE_PAGE,
    APPEARANCE_PAGE,
    ACCESSIBILITY_PAGE,
    SYSTEM_PAGE,
    LANGUAGE_PAGE,
    CONNECTED_APPS_PAGE,
    "Extras",
    PLUGINS_PAGE,
    THEMES_PAGE,
    EXPERIMENTAL_PAGE,
    process_viewer::PAGE,
    ABOUT_PAGE,
    LOG_OUT,
};

std::span<const settings_frame::Entry> pages() { return PAGES; }

}
