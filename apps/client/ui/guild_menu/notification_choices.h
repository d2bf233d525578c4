#pragma once

#include <cstdint>

#include "discord/model/type_numbers.h"
#include "discord/routes/notification_settings.h"
#include "store/notification_settings.h"
#include "text/format/local_time.h"
#include "ui/widgets/names.h"

// What the menus and the dialog offer for a server's notifications.
namespace ui::guild_menu {

using discord::routes::GuildNotificationChanges, discord::routes::Mute;
using store::GuildNotifications;
namespace notification_level = discord::model::notification_level;

struct Level {
  uint8_t value;
  const char* name;
};
inline constexpr Level LEVELS[] = {{notification_level::ALL_MESSAGES, "All Messages"},
                                   {notification_level::ONLY_MENTIONS, "Only @mentions"},
                                   {notification_level::NOTHING, "Nothing"}};

struct MuteTime {
  int64_t seconds;
  const char* name;
};
inline constexpr int64_t FOR_GOOD = -1;
inline constexpr MuteTime MUTE_TIMES[] = {{900, "For 15 Minutes"}, {3600, "For 1 Hour"},
                                          {10800, "For 3 Hours"},  {28800, "For 8 Hours"},
                                          {86400, "For 24 Hours"}, {FOR_GOOD, "Until I turn it back on"}};

inline Mute mute_for(int64_t seconds) {
  return {.muted = true,
          .seconds = seconds,
          .until = seconds < 1 ? "" : format::timestamp_of(format::now_ms() + seconds * 1000)};
}

// A setting that is on or off: a check mark in menus, a switch in the dialog.
struct Switch {
  const char* name;
  bool (*is_on)(const GuildNotifications&);
  GuildNotificationChanges (*set)(bool on);
  const char* description = nullptr;
};
inline constexpr Switch SWITCHES[] = {
    {"Suppress @everyone and @here", [](const GuildNotifications& s) { return s.suppress_everyone; },
     [](bool on) { return GuildNotificationChanges{.suppress_everyone = on}; }},
    {"Suppress All Role @mentions", [](const GuildNotifications& s) { return s.suppress_roles; },
     [](bool on) { return GuildNotificationChanges{.suppress_roles = on}; }},
    {"Suppress Highlights", [](const GuildNotifications& s) { return s.notify_highlights == 1; },
     [](bool on) { return GuildNotificationChanges{.notify_highlights = uint8_t(on ? 1 : 2)}; },
     "Highlights provide occasional updates when your friends are chatting in busy servers and more."},
    {"Mute New Events", [](const GuildNotifications& s) { return s.mute_scheduled_events; },
     [](bool on) { return GuildNotificationChanges{.mute_scheduled_events = on}; }},
    {"Mobile Push Notifications", [](const GuildNotifications& s) { return s.mobile_push; },
     [](bool on) { return GuildNotificationChanges{.mobile_push = on}; }},
};

}
