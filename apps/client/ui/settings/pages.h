/*
 * Declares the pages that separate source files define, so the sidebar can list them without
 * knowing how they are drawn.
 */
#pragma once

#include <span>

#include "ui/settings_frame/page.h"

// The pages of the user's settings. pages.cpp puts them into the sidebar.
namespace ui::settings {

// The span covers a constant array, so it stays valid for the whole run.
std::span<const settings_frame::Entry> pages();

// A constexpr at namespace scope is private to its file unless declared extern first, so a file
// that defines a page must include this header or linking fails.
extern const settings_frame::Page ABOUT_PAGE;
extern const settings_frame::Page ACCESSIBILITY_PAGE;
extern const settings_frame::Page ACCOUNT_PAGE;
extern const settings_frame::Page APPEARANCE_PAGE;
extern const settings_frame::Page BILLING_PAGE;
extern const settings_frame::Page BOOSTS_PAGE;
extern const settings_frame::Page CONNECTED_APPS_PAGE;
extern const settings_frame::Page EXPERIMENTAL_PAGE;
extern const settings_frame::Page GIFTS_PAGE;
extern const settings_frame::Page LANGUAGE_PAGE;
extern const settings_frame::Page LOG_OUT;
extern const settings_frame::Page MESSAGING_PAGE;
extern const settings_frame::Page NOTIFICATIONS_PAGE;
extern const settings_frame::Page PLUGINS_PAGE;
extern const settings_frame::Page PRIVACY_PAGE;
extern const settings_frame::Page PROFILES_PAGE;
extern const settings_frame::Page SUBSCRIPTIONS_PAGE;
extern const settings_frame::Page SYSTEM_PAGE;
extern const settings_frame::Page THEMES_PAGE;
extern const settings_frame::Page VOICE_PAGE;

}
