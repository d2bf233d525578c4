#include "ui/guild_menu/notification_items.h"

#include <algorithm>
#include <iterator>
#include <map>

#include "app/settings/notification_settings.h"
#include "discord/model/flags.h"
#include "discord/model/type_numbers.h"
#include "store/channels.h"
#include "store/guilds.h"
#include "store/notification_settings.h"
#include "store/permissions.h"
#include "text/format/time_texts.h"
#include "ui/guild_menu/notification_choices.h"

namespace ui::guild_menu {
namespace {

using channel_settings_flag::OPTED_IN, guild_settings_flag::ONLY_OPTED_IN;
using discord::routes::ChannelNotificationChanges;
using store::ChannelNotifications;

const char* level_name(uint8_t level) {
  return level < std::size(LEVELS) ? LEVELS[level].name : LEVELS[0].name;
}

void save_channel(App& app, Snowflake channel, ChannelNotificationChanges changes) {
  if (const auto guild = store::guild_of(app.store(), channel))
    app::change_server_notifications(app, *guild, {.channels = {{channel, std::move(changes)}}});
}

constexpr Switch HIDE_MUTED{"Hide Muted Channels", [](const GuildNotifications& s) { return s.hide_muted_channels; },
                            [](bool on) { return GuildNotificationChanges{.hide_muted_channels = on}; }};

MenuItem switch_item(App& app, Snowflake guild, const Switch& row) {
  const bool on = row.is_on(store::guild_notifications(app.store(), guild));
  return {
      .label = row.name,
      .action = [guild, changes = row.set(!on)](App& app) { app::change_server_notifications(app, guild, changes); },
      .mark = menu::Mark::Check,
      .on = on};
}

Caption mute_description(const std::string& until) {
  return until.empty() ? Caption() : Caption(format::muted_until(until));
}

std::vector<MenuItem> mute_times(const std::function<void(App&, int64_t)>& mute) {
  std::vector<MenuItem> items;
  for (const MuteTime& time : MUTE_TIMES)
    items.push_back({.label = time.name, .action = [mute, seconds = time.seconds](App& app) { mute(app, seconds); }});
  return items;
}

void mute_channel(App& app, Snowflake channel, int64_t seconds) {
  const Channel* known = store::channel(app.store(), channel);
  if (known && known->type == ChannelType::Category) app::set_collapsed(app, channel, true);
  save_channel(app, channel, {.mute = mute_for(seconds)});
}

// The level for a channel that has none of its own.
uint8_t level_above(const store::Store& store, Snowflake id) {
  const Channel* channel = store::channel(store, id);
  if (channel && channel->parent_id) return store::notification_level(store, *channel->parent_id);
  return store::guild_notification_level(store, store::guild_of(store, id));
}

bool is_opted_in(const store::Store& store, Snowflake channel) {
  return store::channel_notifications(store, channel).flags & OPTED_IN;
}

// When users start to choose the channels that are listed, they start with all that they see.
std::map<Snowflake, ChannelNotificationChanges> opt_into_all(App& app, const std::vector<Snowflake>& channels) {
  std::map<Snowflake, ChannelNotificationChanges> overrides;
  for (const Snowflake id : channels) {
    const Channel* channel = store::channel(app.store(), id);
    if (!channel || channel->type == ChannelType::Category || !store::can_view_channel(app.store(), id)) continue;
    overrides[id].flags = store::channel_notifications(app.store(), id).flags | OPTED_IN;
  }
  return overrides;
}

void toggle_show_all(App& app, Snowflake guild) {
  const store::Store& store = app.store();
  GuildNotifications settings = store::guild_notifications(store, guild);
  settings.flags ^= ONLY_OPTED_IN;
  GuildNotificationChanges changes{.flags = settings.flags};

  const auto channels = store->guild_channels.find(guild);
  const bool chosen_before =
      channels != store->guild_channels.end() &&
      std::ranges::any_of(channels->second, [&](Snowflake id) { return is_opted_in(store, id); });
  if (settings.flags & ONLY_OPTED_IN && channels != store->guild_channels.end() && !chosen_before)
    changes.channels = opt_into_all(app, channels->second);
  app::change_server_notifications(app, guild, changes);
}

}

MenuItem server_mute_item(App& app, Snowflake guild) {
  const GuildNotifications& settings = store::guild_notifications(app.store(), guild);
  if (store::guild_muted(app.store(), guild))
    return {.label = "Unmute Server",
            .action = [=](App& app) { app::change_server_notifications(app, guild, {.mute = Mute{}}); },
            .description = mute_description(settings.muted_until)};
  return {.label = "Mute Server", .children = mute_times([=](App& app, int64_t seconds) {
                                    app::change_server_notifications(app, guild, {.mute = mute_for(seconds)});
                                  })};
}

MenuItem server_notifications_item(App& app, Snowflake guild) {
  const uint8_t current = store::guild_notification_level(app.store(), guild);
  std::vector<MenuItem> items;
  for (const Level& level : LEVELS)
    items.push_back({.label = level.name,
                     .action = [guild, value = level.value](
                                   App& app) { app::change_server_notifications(app, guild, {.level = value}); },
                     .mark = menu::Mark::Radio,
                     .on = level.value == current});
  items.emplace_back();
  for (const Switch& row : SWITCHES) items.push_back(switch_item(app, guild, row));
  items.insert(items.end() - 1, MenuItem());  // a separator before "Mobile Push Notifications"
  return {.label = "Notification Settings", .description = level_name(current), .children = std::move(items)};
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
                   .on = !(store::guild_notifications(app.store(), id).flags & ONLY_OPTED_IN)});
}

MenuItem channel_mute_item(App& app, Snowflake channel, const char* mute, const char* unmute) {
  const ChannelNotifications& settings = store::channel_notifications(app.store(), channel);
  if (settings.muted)
    return {.label = unmute,
            .action = [=](App& app) { save_channel(app, channel, {.mute = Mute{}}); },
            .description = mute_description(settings.muted_until)};
  return {.label = mute,
          .children = mute_times([=](App& app, int64_t seconds) { mute_channel(app, channel, seconds); })};
}

MenuItem channel_notifications_item(App& app, Snowflake channel, const char* by_default) {
  const auto own = store::channel_notifications(app.store(), channel).level;
  const uint8_t above = level_above(app.store(), channel);
  const auto item = [&](const char* label, uint8_t level, bool on) {
    return MenuItem{.label = label,
                    .action = [=](App& app) { save_channel(app, channel, {.level = level}); },
                    .mark = menu::Mark::Radio,
                    .on = on};
  };
  std::vector<MenuItem> items{item(by_default, notification_level::INHERITED, !own)};
  items.front().description = level_name(above);
  for (const Level& level : LEVELS) items.push_back(item(level.name, level.value, own == level.value));
  return {
      .label = "Notification Settings", .description = level_name(own.value_or(above)), .children = std::move(items)};
}

bool chooses_channels(App& app, Snowflake id) {
  const Guild* guild = store::guild(app.store(), id);
  return guild && has_feature(*guild, "COMMUNITY") && store::guild_notifications(app.store(), id).flags & ONLY_OPTED_IN;
}

MenuItem channel_list_item(App& app, Snowflake category) {
  constexpr uint64_t FAVOURED = 1 << 11;
  const uint64_t flags = store::channel_notifications(app.store(), category).flags;
  const bool is_listed = flags & OPTED_IN;
  return {.label = is_listed ? "Remove from Channel List" : "Add to Channel List", .action = [=](App& app) {
            save_channel(app, category, {.flags = is_listed ? flags & ~(OPTED_IN | FAVOURED) : flags | OPTED_IN});
          }};
}

}
