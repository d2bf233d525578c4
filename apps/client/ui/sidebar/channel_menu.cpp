#include "ui/sidebar/channel_menu.h"

#include <algorithm>
#include <optional>
#include <vector>

#include <fmt/format.h>

#include "app/messages/read_marks.h"
#include "app/settings/server_notifications.h"
#include "app/toasts.h"
#include "discord/addresses.h"
#include "store/channel_tree.h"
#include "store/channels.h"
#include "store/read_states.h"
#include "ui/guild_menu/notification_items.h"

namespace ui::channel_menu {
namespace {

using guild_menu::MenuItem;

struct OpenMenu {
  std::optional<Snowflake> channel;
  Vec2 at;
};

bool has_news(const store::Store& store, Snowflake channel) {
  return store::channel_unread(store, channel) || store::mention_count(store, channel) > 0;
}

void copy_link(App& app, Snowflake guild, Snowflake channel) {
  app.ctx().copy_text(fmt::format("{}/channels/{}/{}", discord::addresses::WEB, guild.value, channel.value));
  app::toast(app, "Link copied.");
}

std::vector<MenuItem> channel_items(App& app, const Channel& channel) {
  const Snowflake id = channel.id, guild = *channel.guild_id;
  std::vector<MenuItem> notifications{guild_menu::channel_mute_item(app, id, "Mute Channel", "Unmute Channel")};
  if (!is_voice(channel.type))
    notifications.push_back(guild_menu::channel_notifications_item(app, id, "Use Category Default"));
  return menu::grouped<app::Action>({
      {{.label = "Mark As Read",
        .action = [=](App& app) { app::mark_channel_read(app, id); },
        .enabled = has_news(app.store(), id)}},
      {{.label = "Copy Link", .action = [=](App& app) { copy_link(app, guild, id); }}},
      std::move(notifications),
      {guild_menu::copy_id_item("Copy Channel ID", "Channel ID copied.", id)},
  });
}

// The channels in it, then their threads.
std::vector<Snowflake> inside(const store::Store& store, const Channel& category) {
  std::vector<Snowflake> channels;
  const auto siblings = store->guild_channels.find(*category.guild_id);
  if (siblings == store->guild_channels.end()) return channels;
  for (const Snowflake id : siblings->second) {
    const Channel* channel = store::channel(store, id);
    if (channel && channel->parent_id == category.id) channels.push_back(id);
  }
  for (size_t i = 0, count = channels.size(); i < count; ++i) {
    const auto threads = store::threads_of(store, channels[i]);
    channels.insert(channels.end(), threads.begin(), threads.end());
  }
  return channels;
}

std::vector<Snowflake> categories(const store::Store& store, Snowflake guild) {
  std::vector<Snowflake> found;
  for (const store::ChannelTreeEntry& entry : store::guild_channel_tree(store, guild))
    if (entry.kind == store::ChannelTreeEntry::Category) found.push_back(entry.id);
  return found;
}

std::vector<MenuItem> category_items(App& app, const Channel& category) {
  const Snowflake id = category.id, guild = *category.guild_id;
  const auto channels = inside(app.store(), category);
  const bool collapsed = app::is_collapsed(app, id);
  std::vector<MenuItem> folding{{.label = "Collapse Category",
                                 .action = [=](App& app) { app::set_collapsed(app, id, !collapsed); },
                                 .mark = menu::Mark::Check,
                                 .on = collapsed}};
  const auto all = categories(app.store(), guild);
  if (!std::ranges::all_of(all, [&](Snowflake one) { return app::is_collapsed(app, one); }))
    folding.push_back({.label = "Collapse All Categories", .action = [all](App& app) {
                         for (const Snowflake one : all) app::set_collapsed(app, one, true);
                       }});
  return menu::grouped<app::Action>({
      {{.label = "Mark As Read",
        .action =
            [channels](App& app) {
              for (const Snowflake channel : channels) app::mark_channel_read(app, channel);
            },
        .enabled = std::ranges::any_of(channels, [&](Snowflake one) { return has_news(app.store(), one); })}},
      std::move(folding),
      {guild_menu::channel_mute_item(app, id, "Mute Category", "Unmute Category"),
       guild_menu::channel_notifications_item(app, id, "Use Server Default")},
      {guild_menu::copy_id_item("Copy Category ID", "Category ID copied.", id)},
  });
}

}

void open(App& app, Snowflake channel, Vec2 at) {
  app.state<OpenMenu>() = {channel, at};
}

void draw(App& app, Context& ctx) {
  auto& menu = app.state<OpenMenu>();
  if (!menu.channel) return;
  const Channel* channel = store::channel(app.store(), *menu.channel);
  if (!channel || !channel->guild_id) return menu.channel.reset();
  const auto items =
      channel->type == ChannelType::Category ? category_items(app, *channel) : channel_items(app, *channel);
  const auto outcome = menu::show(ctx, {.id = "channel_menu", .at = menu.at}, items);
  if (outcome.chosen) app.later(*outcome.chosen);
  if (!outcome.open) menu.channel.reset();
}

}
