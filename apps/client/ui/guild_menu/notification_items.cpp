#include "ui/guild_menu/notification_items.h"

#include <algorithm>
#include <chrono>
#include <iterator>
#include <map>

#include "app/account/session.h"
#include "backend/commands/servers.h"
#include "backend/link.h"
#include "discord/model/flags.h"
#include "discord/model/type_numbers.h"
#include "store/channels.h"
#include "store/guild_settings.h"
#include "store/guilds.h"
#include "store/permissions.h"
#include "text/format/time_texts.h"
#include "toolkit/context.h"

namespace ui::guild_menu {
namespace {

using std::chrono::steady_clock;
using namespace std::chrono_literals;
using channel_settings_flag::OPTED_IN, guild_settings_flag::ONLY_OPTED_IN;
using discord::routes::ChannelSettingsChanges, discord::routes::GuildSettingsChanges, discord::routes::Mute;
using store::ChannelSettings, store::GuildSettings;

struct Level {
  uint8_t value;
  const char* name;
};
constexpr Level LEVELS[] = {{notification_level::ALL_MESSAGES, "All Messages"},
                            {notification_level::ONLY_MENTIONS, "Only @mentions"},
                            {notification_level::NOTHING, "Nothing"}};

const char* level_name(uint8_t level) {
  return level < std::size(LEVELS) ? LEVELS[level].name : LEVELS[0].name;
}

struct MuteTime {
  int64_t seconds;
  const char* name;
};
constexpr int64_t FOR_GOOD = -1;
constexpr MuteTime MUTE_TIMES[] = {{900, "For 15 Minutes"}, {3600, "For 1 Hour"},
                                   {10800, "For 3 Hours"},  {28800, "For 8 Hours"},
                                   {86400, "For 24 Hours"}, {FOR_GOOD, "Until I turn it back on"}};

void save(App& app, Snowflake guild, GuildSettingsChanges changes) {
  if (app.state<app::Session>().demo) return;
  send_command(app.link(), commands::SaveServerSettings{guild, std::move(changes)});
}

void save_channel(App& app, Snowflake channel, ChannelSettingsChanges changes) {
  if (const auto guild = store::guild_of(app.store(), channel))
    save(app, *guild, {.channels = {{channel, std::move(changes)}}});
}

// Applies to a server's settings and to a channel's alike.
template <class Settings> Mute mute(Settings& settings, int64_t seconds) {
  settings.muted = true;
  settings.muted_until = seconds < 1 ? "" : format::timestamp_of(format::now_ms() + seconds * 1000);
  return {.muted = true, .seconds = seconds, .until = settings.muted_until};
}

template <class Settings> Mute unmute(Settings& settings) {
  settings.muted = false;
  settings.muted_until.clear();
  return {.muted = false};
}

void change_server(App& app, Snowflake guild, GuildSettingsChanges (*change)(GuildSettings&)) {
  GuildSettings settings = store::guild_settings(app.store(), guild);
  GuildSettingsChanges changes = change(settings);
  store::change_guild_settings(app.store(), guild, std::move(settings));
  save(app, guild, std::move(changes));
}

// Turned round when chosen.
struct Switch {
  const char* name;
  bool (*is_on)(const GuildSettings&);
  GuildSettingsChanges (*turn)(GuildSettings&);
};
constexpr Switch SWITCHES[] = {
    {"Suppress @everyone and @here", [](const GuildSettings& s) { return s.suppress_everyone; },
     [](GuildSettings& s) {
       s.suppress_everyone = !s.suppress_everyone;
       return GuildSettingsChanges{.suppress_everyone = s.suppress_everyone};
     }},
    {"Suppress All Role @mentions", [](const GuildSettings& s) { return s.suppress_roles; },
     [](GuildSettings& s) {
       s.suppress_roles = !s.suppress_roles;
       return GuildSettingsChanges{.suppress_roles = s.suppress_roles};
     }},
    {"Suppress Highlights", [](const GuildSettings& s) { return s.notify_highlights == 1; },
     [](GuildSettings& s) {
       s.notify_highlights = s.notify_highlights == 1 ? 2 : 1;
       return GuildSettingsChanges{.notify_highlights = s.notify_highlights};
     }},
    {"Mute New Events", [](const GuildSettings& s) { return s.mute_scheduled_events; },
     [](GuildSettings& s) {
       s.mute_scheduled_events = !s.mute_scheduled_events;
       return GuildSettingsChanges{.mute_scheduled_events = s.mute_scheduled_events};
     }},
    {"Mobile Push Notifications", [](const GuildSettings& s) { return s.mobile_push; },
     [](GuildSettings& s) {
       s.mobile_push = !s.mobile_push;
       return GuildSettingsChanges{.mobile_push = s.mobile_push};
     }},
};
constexpr Switch HIDE_MUTED{"Hide Muted Channels", [](const GuildSettings& s) { return s.hide_muted_channels; },
                            [](GuildSettings& s) {
                              s.hide_muted_channels = !s.hide_muted_channels;
                              return GuildSettingsChanges{.hide_muted_channels = s.hide_muted_channels};
                            }};

MenuItem switch_item(App& app, Snowflake guild, const Switch& row) {
  return {.label = row.name,
          .action = [guild, turn = row.turn](App& app) { change_server(app, guild, turn); },
          .mark = menu::Mark::Check,
          .on = row.is_on(store::guild_settings(app.store(), guild))};
}

Caption muted_hint(const std::string& until) {
  return until.empty() ? Caption() : Caption(format::muted_until(until));
}

std::vector<MenuItem> mute_times(const std::function<void(App&, int64_t)>& mute) {
  std::vector<MenuItem> items;
  for (const MuteTime& time : MUTE_TIMES)
    items.push_back({.label = time.name, .action = [mute, seconds = time.seconds](App& app) { mute(app, seconds); }});
  return items;
}

void mute_server(App& app, Snowflake guild, int64_t seconds) {
  GuildSettings settings = store::guild_settings(app.store(), guild);
  GuildSettingsChanges changes{.mute = mute(settings, seconds)};
  store::change_guild_settings(app.store(), guild, std::move(settings));
  save(app, guild, std::move(changes));
}

void set_server_level(App& app, Snowflake guild, uint8_t level) {
  GuildSettings settings = store::guild_settings(app.store(), guild);
  settings.level = level;
  store::change_guild_settings(app.store(), guild, std::move(settings));
  save(app, guild, {.level = level});
}

void mute_channel(App& app, Snowflake channel, int64_t seconds) {
  ChannelSettings settings = store::channel_settings(app.store(), channel);
  ChannelSettingsChanges changes{.mute = mute(settings, seconds)};
  store::change_channel_settings(app.store(), channel, std::move(settings));
  save_channel(app, channel, std::move(changes));
  const Channel* known = store::channel(app.store(), channel);
  if (known && known->type == ChannelType::Category) set_collapsed(app, channel, true);
}

void unmute_channel(App& app, Snowflake channel) {
  ChannelSettings settings = store::channel_settings(app.store(), channel);
  ChannelSettingsChanges changes{.mute = unmute(settings)};
  store::change_channel_settings(app.store(), channel, std::move(settings));
  save_channel(app, channel, std::move(changes));
}

void set_channel_level(App& app, Snowflake channel, uint8_t level) {
  ChannelSettings settings = store::channel_settings(app.store(), channel);
  settings.level = level == notification_level::INHERITED ? std::nullopt : std::optional(level);
  store::change_channel_settings(app.store(), channel, std::move(settings));
  save_channel(app, channel, {.level = level});
}

// What holds for a channel that has no level of its own.
uint8_t level_above(const store::Store& store, Snowflake id) {
  const Channel* channel = store::channel(store, id);
  if (channel && channel->parent_id) return store::notification_level(store, *channel->parent_id);
  return store::guild_settings(store, store::guild_of(store, id)).level;
}

bool is_opted_in(const store::Store& store, Snowflake channel) {
  return store::channel_settings(store, channel).flags & OPTED_IN;
}

// Whoever begins to choose channels starts with all that were listed before.
std::map<Snowflake, ChannelSettingsChanges> opt_into_all(App& app, const std::vector<Snowflake>& channels) {
  std::map<Snowflake, ChannelSettingsChanges> overrides;
  for (const Snowflake id : channels) {
    const Channel* channel = store::channel(app.store(), id);
    if (!channel || channel->type == ChannelType::Category || !store::can_view_channel(app.store(), id)) continue;
    ChannelSettings settings = store::channel_settings(app.store(), id);
    settings.flags |= OPTED_IN;
    overrides[id].flags = settings.flags;
    store::change_channel_settings(app.store(), id, std::move(settings));
  }
  return overrides;
}

void toggle_show_all(App& app, Snowflake guild) {
  const store::Store& store = app.store();
  GuildSettings settings = store::guild_settings(store, guild);
  settings.flags ^= ONLY_OPTED_IN;
  GuildSettingsChanges changes{.flags = settings.flags};

  const auto channels = store->guild_channels.find(guild);
  const bool chosen_before =
      channels != store->guild_channels.end() &&
      std::ranges::any_of(channels->second, [&](Snowflake id) { return is_opted_in(store, id); });
  if (settings.flags & ONLY_OPTED_IN && channels != store->guild_channels.end() && !chosen_before)
    changes.channels = opt_into_all(app, channels->second);
  store::change_guild_settings(app.store(), guild, std::move(settings));
  save(app, guild, std::move(changes));
}

// Categories are opened and closed often: they are saved together, when that has ended.
struct UnsavedCategories {
  std::map<Snowflake, bool> was_collapsed;
  steady_clock::time_point save_at;
};
constexpr auto SAVE_AFTER = 15s;

}

MenuItem server_mute_item(App& app, Snowflake guild) {
  const GuildSettings& settings = store::guild_settings(app.store(), guild);
  if (store::guild_muted(app.store(), guild))
    return {.label = "Unmute Server",
            .action =
                [=](App& app) {
                  change_server(app, guild, [](GuildSettings& s) { return GuildSettingsChanges{.mute = unmute(s)}; });
                },
            .hint = muted_hint(settings.muted_until)};
  return {.label = "Mute Server",
          .children = mute_times([=](App& app, int64_t seconds) { mute_server(app, guild, seconds); })};
}

MenuItem server_notifications_item(App& app, Snowflake guild) {
  const uint8_t current = store::guild_settings(app.store(), guild).level;
  std::vector<MenuItem> items;
  for (const Level& level : LEVELS)
    items.push_back({.label = level.name,
                     .action = [guild, value = level.value](App& app) { set_server_level(app, guild, value); },
                     .mark = menu::Mark::Radio,
                     .on = level.value == current});
  items.emplace_back();
  for (const Switch& row : SWITCHES) {
    if (&row == std::end(SWITCHES) - 1) items.emplace_back();
    items.push_back(switch_item(app, guild, row));
  }
  return {.label = "Notification Settings", .hint = level_name(current), .children = std::move(items)};
}

MenuItem hide_muted_item(App& app, Snowflake guild) {
  return switch_item(app, guild, HIDE_MUTED);
}

void add_show_all_item(App& app, std::vector<MenuItem>& items, Snowflake id) {
  const Guild* guild = store::guild(app.store(), id);
  if (!guild || !has_feature(*guild, "COMMUNITY")) return;
  items.push_back({.label = "Show All Channels",
                   .action = [=](App& app) { toggle_show_all(app, id); },
                   .mark = menu::Mark::Check,
                   .on = !(store::guild_settings(app.store(), id).flags & ONLY_OPTED_IN)});
}

MenuItem channel_mute_item(App& app, Snowflake channel, const char* mute, const char* unmute) {
  const ChannelSettings& settings = store::channel_settings(app.store(), channel);
  if (settings.muted)
    return {.label = unmute,
            .action = [=](App& app) { unmute_channel(app, channel); },
            .hint = muted_hint(settings.muted_until)};
  return {.label = mute,
          .children = mute_times([=](App& app, int64_t seconds) { mute_channel(app, channel, seconds); })};
}

MenuItem channel_notifications_item(App& app, Snowflake channel, const char* by_default) {
  const auto own = store::channel_settings(app.store(), channel).level;
  const uint8_t above = level_above(app.store(), channel);
  const auto item = [&](const char* label, uint8_t level, bool on) {
    return MenuItem{.label = label,
                    .action = [=](App& app) { set_channel_level(app, channel, level); },
                    .mark = menu::Mark::Radio,
                    .on = on};
  };
  std::vector<MenuItem> items{item(by_default, notification_level::INHERITED, !own)};
  items.front().hint = level_name(above);
  for (const Level& level : LEVELS) items.push_back(item(level.name, level.value, own == level.value));
  return {.label = "Notification Settings", .hint = level_name(own.value_or(above)), .children = std::move(items)};
}

bool is_collapsed(App& app, Snowflake category) {
  return store::channel_settings(app.store(), category).collapsed;
}

void set_collapsed(App& app, Snowflake category, bool collapsed) {
  ChannelSettings settings = store::channel_settings(app.store(), category);
  if (settings.collapsed == collapsed) return;
  auto& unsaved = app.state<UnsavedCategories>();
  unsaved.was_collapsed.emplace(category, settings.collapsed);
  unsaved.save_at = steady_clock::now() + SAVE_AFTER;
  settings.collapsed = collapsed;
  store::change_channel_settings(app.store(), category, std::move(settings));
}

void save_collapsed(App& app, toolkit::Context& ctx) {
  auto& unsaved = app.state<UnsavedCategories>();
  if (unsaved.was_collapsed.empty()) return;
  const std::chrono::duration<double> left = unsaved.save_at - steady_clock::now();
  if (left > 0s) return ctx.request_redraw_after(left.count());
  for (const auto& [category, before] : std::exchange(unsaved.was_collapsed, {}))
    if (const bool now = is_collapsed(app, category); now != before) save_channel(app, category, {.collapsed = now});
}

}
