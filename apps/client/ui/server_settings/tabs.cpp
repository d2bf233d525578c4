// clang-format off: one line each, or branches that add some side by side won't merge
#include "ui/server_settings/tabs.h"

namespace ui::server_settings {

// The sidebar of a server's settings, from the top. Groups without a tab that the user may open aren't shown.
constexpr settings_frame::Entry TABS[] = {
    PROFILE_TAB,
    TAG_TAB,
    ENGAGEMENT_TAB,
    BOOST_PERKS_TAB,
    "EXPRESSION",
    EMOJI_TAB,
    STICKERS_TAB,
    SOUNDBOARD_TAB,
    "PEOPLE",
    MEMBERS_TAB,
    ROLES_TAB,
    INVITES_TAB,
    ACCESS_TAB,
    "APPS",
    INTEGRATIONS_TAB,
    "MODERATION",
    SAFETY_TAB,
    AUDIT_LOG_TAB,
    BANS_TAB,
    AUTOMOD_TAB,
    "COMMUNITY",
    COMMUNITY_TAB,
    INSIGHTS_TAB,
    TEMPLATE_TAB,
    DELETE_SERVER,
};

std::span<const settings_frame::Entry> tabs() { return TABS; }

}
