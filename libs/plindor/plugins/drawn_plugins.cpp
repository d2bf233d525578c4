// The plug-ins without hooks. The room that one concerns asks whether it is enabled, and draws its effect.
#include <fmt/format.h>
#include <strings.h>

#include "plindor/plugins/catalogue.h"

namespace plindor::plugins {
namespace {

// The defaults of the switches below, which hold until the user changes them.
constexpr SettingDef::Bool ON{true}, OFF{false};

constexpr SettingDef MESSAGE_SELECT_SETTINGS[] = {
    {"authors", "Include author names", "Copy each message as \"Name: text\" instead of just its text.", OFF},
};

constexpr SettingDef MEMBER_COUNT_SETTINGS[] = {
    {"toolTip", "Show in server tooltip", "Show online and total member counts in the server list tooltip.", ON},
    {"memberList", "Show in member list", "Show online and total member counts at the top of the member list.", ON},
};

constexpr SettingDef PLATFORM_SETTINGS[] = {
    {"list", "Show in member & DM lists", "Show platform icons next to names in the member list and DM list.", ON},
    {"messages", "Show in message headers", "Show platform icons next to author names in chat.", ON},
    {"colorMobileIndicator", "Color icons by status", "Tint device icons by their status (online, idle, dnd).", ON},
};

// author_names compares these ids. The first is the default and has no branch of its own there: it
// is what remains when no other id matches.
constexpr SettingDef::Option NAME_MODES[] = {
    {"user-nick", "Username (Nickname)"}, {"nick-user", "Nickname (Username)"}, {"user", "Username only"}};
constexpr SettingDef NAME_SETTINGS[] = {
    {"mode", "Show", "Which names a message's author shows.", SettingDef::Select{NAME_MODES}},
};

constexpr SettingDef TYPING_SETTINGS[] = {
    {"includeMutedChannels", "Muted channels too", "Show the dots on channels you've muted.", OFF},
    {"includeCurrentChannel", "The open channel too", "Show the dots on the channel you're looking at.", ON},
};

// The samples in the labels are what format_elapsed gives for 3723 seconds, so they have to change
// along with it. That function takes a bool, which leaves comparing the id to its caller.
constexpr SettingDef::Option TIMER_FORMATS[] = {{"stopwatch", "Stopwatch (1:02:03)"}, {"human", "Words (1h 2m 3s)"}};
constexpr SettingDef TIMER_SETTINGS[] = {
    {"format", "Format", "How the time reads.", SettingDef::Select{TIMER_FORMATS}},
};

constexpr SettingDef BLOCKED_SETTINGS[] = {
    {"alsoHideIgnored", "Also hide ignored users",
     "Hide messages from users you have ignored as well as blocked users.", ON},
};

}

// A const at namespace scope is normally private to its source file. These definitions can be
// reached from registry() because catalogue.h, included above, declares them extern. constinit
// makes sure that they are complete before any code runs.
constinit const Plugin MESSAGE_SELECT{
    .info = {.id = "MessageSelect",
             .description = "Hold Ctrl + Shift and click messages to check them off, then press Ctrl + C to copy them "
                            "all. Esc clears the selection.",
             .is_ported = false},
    .settings = MESSAGE_SELECT_SETTINGS,
};

// Without field names the two strings are the id and the description, in the order of PluginInfo.
// The other fields keep their defaults, so the plug-in is off until the user enables it.
constinit const Plugin MEMBER_COUNT{
    .info = {"MemberCount",
             "Shows how many members a server has, and how many are online, in its tooltip in the server list."},
    .settings = MEMBER_COUNT_SETTINGS,
};

constinit const Plugin PLATFORM_INDICATORS{
    .info = {"PlatformIndicators", "Shows which devices people are online from: desktop, mobile, web or console."},
    .settings = PLATFORM_SETTINGS,
};

// Has no settings, so its span stays empty and its switch is all that can be changed.
constinit const Plugin READ_ALL_NOTIFICATIONS_BUTTON{
    .info = {"ReadAllNotificationsButton",
             "Adds a \"Read All\" button under Home in the server list: it marks every server as read at once."},
};

constinit const Plugin SHOW_ME_YOUR_NAME{
    .info = {"ShowMeYourName", "Shows people's usernames in chat beside (or instead of) their nicknames."},
    .settings = NAME_SETTINGS,
};

constinit const Plugin TYPING_INDICATOR{
    .info = {"TypingIndicator",
             "Shows typing dots beside a channel in the channel list while someone is typing in it."},
    .settings = TYPING_SETTINGS,
};

constinit const Plugin CALL_TIMER{
    .info = {"CallTimer", "Shows how long you've been in the call, under the channel in the Voice Connected panel."},
    .settings = TIMER_SETTINGS,
};

constinit const Plugin ALWAYS_TRUST{
    .info = {"AlwaysTrust", "Opens links to other sites without the \"Leaving TalVerno\" prompt. That prompt shows "
                            "where a link really goes, so only switch this on if you don't need that."},
};

constinit const Plugin NO_BLOCKED_MESSAGES{
    .info = {"NoBlockedMessages", "Hides messages from blocked (and optionally ignored) users completely."},
    .settings = BLOCKED_SETTINGS,
};

constinit const Plugin BETTER_NSFW_TAG{
    .info = {.id = "BetterNsfwTag",
             .description = "Adds a clear NSFW badge next to age-restricted channels in the channel list.",
             .is_ported = false},
};

constinit const Plugin GAME_ACTIVITY_TOGGLE{
    .info = {"GameActivityToggle", "Adds a button in the user panel to quickly toggle sharing your game activity."},
};

// The result points into the arguments, so it must not outlive the strings behind them. An unknown
// mode is treated as "user-nick".
AuthorNames author_names(std::string_view mode, std::string_view shown_name, std::string_view username) {
  if (username.empty()) return {shown_name};
  // A second name that differs only in case would tell nothing new, so "Alice" with the username
  // "alice" gives just "Alice". The sizes are compared first because strncasecmp looks at no more
  // than username.size() bytes: "Alice" would otherwise match "al". The bound is also needed
  // because a string_view need not end in a null byte.
  if (shown_name.size() == username.size() && strncasecmp(shown_name.data(), username.data(), username.size()) == 0)
    return {shown_name};
  if (mode == "user") return {username};
  if (mode == "nick-user") return {shown_name, username};
  return {username, shown_name};
}

std::string format_elapsed(std::chrono::seconds elapsed, bool in_words) {
  // Hours aren't carried into days: 90061 seconds are 25:01:01.
  const auto hours = elapsed.count() / 3600, minutes = elapsed.count() / 60 % 60, seconds = elapsed.count() % 60;
  // The first unit isn't padded, but those behind it are: 545 seconds are 9:05, and 45 seconds
  // 0:45.
  if (!in_words)
    return hours ? fmt::format("{}:{:02}:{:02}", hours, minutes, seconds) : fmt::format("{}:{:02}", minutes, seconds);
  // Units behind the first are written even when they are zero, as in "1h 0m 0s" for 3600 seconds;
  // zero units before it are left out.
  if (hours) return fmt::format("{}h {}m {}s", hours, minutes, seconds);
  return minutes ? fmt::format("{}m {}s", minutes, seconds) : fmt::format("{}s", seconds);
}

}
