/*
 * Declares the pages of a server's settings and the function that lists them in sidebar order.
 */
#pragma once

#include <span>

#include "ui/settings_frame/page.h"

// The tabs of a server's settings. tabs.cpp puts them into the sidebar.
namespace ui::server_settings {

// Entries are pages or group headings. The span views a constant with static storage, so it stays
// valid for the whole run.
std::span<const settings_frame::Entry> tabs();

// The definitions are constants, which are local to their source file by default; these extern
// declarations make them visible to the table.
extern const settings_frame::Page ACCESS_TAB;
extern const settings_frame::Page AUDIT_LOG_TAB;
extern const settings_frame::Page AUTOMOD_TAB;
extern const settings_frame::Page BANS_TAB;
extern const settings_frame::Page BOOST_PERKS_TAB;
// Not an entry of tabs(), so it has no row in this sidebar.
extern const settings_frame::Page CHANNEL_INVITES_TAB;
extern const settings_frame::Page COMMUNITY_TAB;
extern const settings_frame::Page DELETE_SERVER;
extern const settings_frame::Page EMOJI_TAB;
extern const settings_frame::Page ENGAGEMENT_TAB;
extern const settings_frame::Page INSIGHTS_TAB;
extern const settings_frame::Page INTEGRATIONS_TAB;
extern const settings_frame::Page INVITES_TAB;
extern const settings_frame::Page MEMBERS_TAB;
extern const settings_frame::Page PROFILE_TAB;
extern const settings_frame::Page ROLES_TAB;
extern const settings_frame::Page SAFETY_TAB;
extern const settings_frame::Page SOUNDBOARD_TAB;
extern const settings_frame::Page STICKERS_TAB;
extern const settings_frame::Page TAG_TAB;
extern const settings_frame::Page TEMPLATE_TAB;

}
