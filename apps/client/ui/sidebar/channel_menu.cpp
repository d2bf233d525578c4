/*
 * Builds the context menu for a server's channel or category. `open` passes on a function that
 * makes the items from the id, and `items` chooses between the channel's and the category's menu.
 * Each of these collects groups of entries, some of which stay empty when permissions or the
 * channel's type rule them out. The actions hold copies of ids and flags rather than pointers into
 * the store, since they run after the menu has been built.
 */
#include "ui/sidebar/channel_menu.h"

#include <algorithm>
#include <vector>

#include <fmt/format.h>

#include "app/messages/read_marks.h"
#include "app/settings/notification_settings.h"
#include "app/wishes/channel_settings.h"
#include "discord/api/server.h"
#include "store/channels.h"
#include "store/permissions.h"
#include "store/read_states.h"
#include "ui/call/call_view.h"
#include "ui/guild_menu/notification_items.h"
#include "ui/invite/invite_dialog.h"
#include "ui/server/server_dialogs.h"
#include "ui/sidebar/channel_order.h"
#include "ui/widgets/icons.h"

namespace ui::sidebar::channel_menu {
namespace {

using context_menu::copy_item, context_menu::MenuItem, context_menu::MenuItems;

// Mentions are checked as well as the unread state, so a channel with only a mention left can
// still be marked as read.
bool has_news(const store::Store& store, Snowflake channel) {
  return store::channel_unread(store, channel) || store::mention_count(store, channel) > 0;
}

bool may(App& app, Snowflake channel, Permission permission) {
  return store::is_granted(app.store(), channel, permission);
}

MenuItem delete_item(const char* label, Snowflake channel) {
  return {.label = label, .action = [=](App& app) { server::ask_to_delete_channel(app, channel); }, .danger = true};
}

// Needs a channel with a guild, because the link contains the guild's id. `items` makes sure of
// that for all the builders below it. The link is offered to everyone, the invitation only with
// its permission.
MenuItems sharing_items(App& app, const Channel& channel) {
  const Snowflake id = channel.id;
  MenuItems items;
  if (may(app, id, CREATE_INSTANT_INVITE))
    items.push_back({.label = is_voice(channel.type) ? "Invite to Voice" : "Invite to Channel",
                     .action = [=](App& app) { invite::open_dialog(app, id); }});
  items.push_back(copy_item(
      "Copy Link", fmt::format("{}/channels/{}/{}", discord::server::base_url(), channel.guild_id->value, id.value), "",
      "Link copied."));
  return items;
}

MenuItems managing_items(App& app, const Channel& channel) {
  // Without MANAGE_CHANNELS on this channel the whole group is left out, creation included.
  if (!may(app, channel.id, MANAGE_CHANNELS)) return {};
  const bool is_for_talk = is_voice(channel.type);
  MenuItems items{{.label = "Edit Channel", .action = wishes::OpenChannelSettings{channel.id}}};
  // Creating is a separate question, asked for the channel's parent, because the new channel
  // becomes a sibling. It gets the same parent, and is a voice channel beside a voice channel and
  // a text channel beside any other type.
  if (store::can_create_channels(app.store(), *channel.guild_id, channel.parent_id))
    items.push_back({.label = is_for_talk ? "Create Voice Channel" : "Create Text Channel",
                     .action = [is_for_talk, guild = *channel.guild_id, parent = channel.parent_id](App& app) {
                       server::open_create_channel(app, guild, is_for_talk ? ChannelType::Voice : ChannelType::Text,
                                                   parent);
                     }});
  items.push_back(delete_item("Delete Channel", channel.id));
  return items;
}

MenuItems channel_items(App& app, const Channel& channel) {
  const Snowflake id = channel.id;
  MenuItems notifications{guild_menu::channel_mute_item(app, id, "Mute Channel", "Unmute Channel")};
  // Stays empty for channels that aren't voice. Voice channels get this entry in place of the
  // choice of notifications; both kinds can be muted.
  MenuItems chat;
  if (is_voice(channel.type))
    chat.push_back({.label = "Open Chat", .action = [=](App& app) { call::open_chat(app, id); }});
  else
    notifications.push_back(guild_menu::channel_notifications_item(app, id, "Use Category Default"));
  return menu::grouped<app::Action>({
      {{.label = "Mark As Read",
        .action = [=](App& app) { app::mark_channel_read(app, id); },
        .enabled = has_news(app.store(), id)}},
      sharing_items(app, channel),
      std::move(chat),
      std::move(notifications),
      managing_items(app, channel),
      {copy_item("Copy Channel ID", to_string(id), icons::COPY_ID, "Channel ID copied.")},
  });
}

// The category's channels, then their threads.
std::vector<Snowflake> inside(const store::Store& store, const Channel& category) {
  std::vector<Snowflake> channels;
  // A guild without an entry in the store gives an empty list, which leaves "Mark As Read"
  // disabled.
  const auto siblings = store->guild_channels.find(*category.guild_id);
  if (siblings == store->guild_channels.end()) return channels;
  for (const Snowflake id : siblings->second) {
    const Channel* channel = store::channel(store, id);
    if (channel && channel->parent_id == category.id) channels.push_back(id);
  }
  // `count` is fixed before the loop because the loop appends to the same vector. With 3 channels
  // and 2 threads in the first, the list grows to 5 but only the first 3 are searched for threads.
  // The index also stays valid when the vector grows and moves its contents.
  for (size_t i = 0, count = channels.size(); i < count; ++i) {
    const auto threads = store::threads_of(store, channels[i]);
    channels.insert(channels.end(), threads.begin(), threads.end());
  }
  return channels;
}

MenuItems move_items(App& app, Snowflake guild, Snowflake category, const std::vector<Snowflake>& all) {
  // The check for fewer than two categories also protects front() and back() below from an empty
  // list.
  if (!may(app, category, MANAGE_CHANNELS) || guild_menu::chooses_channels(app, guild) || all.size() < 2) return {};
  const auto beside = [&](const char* label, Snowflake end, bool after) {
    // The entry for the end where the category already stands is disabled. With the order A, B, C,
    // the menu of A offers only "Last in List", which places A after C.
    return MenuItem{.label = label,
                    .action = [=](App& app) { sidebar::reorder_channel(app, category, end, after); },
                    .enabled = end != category};
  };
  return {{.label = "Move to...",
           .children = {beside("First in List", all.front(), false), beside("Last in List", all.back(), true)}}};
}

MenuItems category_managing_items(App& app, Snowflake category) {
  const MenuItem edit{.label = "Edit Category", .action = wishes::OpenChannelSettings{category}};
  if (may(app, category, MANAGE_CHANNELS)) return {edit, delete_item("Delete Category", category)};
  // MANAGE_ROLES alone is enough to open the settings, but not to delete the category.
  if (may(app, category, MANAGE_ROLES)) return {edit};
  return {};
}

MenuItems category_items(App& app, const Channel& category) {
  const Snowflake id = category.id, guild = *category.guild_id;
  const auto channels = inside(app.store(), category);
  const bool collapsed = app::is_collapsed(app, id);
  // The tick shows the state at the time of building, and the action sets its opposite.
  MenuItems folding{{.label = "Collapse Category",
                     .action = [=](App& app) { app::set_collapsed(app, id, !collapsed); },
                     .mark = menu::Mark::Check,
                     .on = collapsed}};
  if (guild_menu::chooses_channels(app, guild)) folding.insert(folding.begin(), guild_menu::channel_list_item(app, id));
  const auto all = sidebar::server_categories(app.store(), guild);
  // Left out when every category is already collapsed. That includes an empty list, for which
  // all_of is true.
  if (!std::ranges::all_of(all, [&](Snowflake one) { return app::is_collapsed(app, one); }))
    folding.push_back({.label = "Collapse All Categories", .action = [all](App& app) {
                         for (const Snowflake one : all) app::set_collapsed(app, one, true);
                       }});
  return menu::grouped<app::Action>({
      {{.label = "Mark As Read",
        .action =
            [channels](App& app) {
              // Covers the channels and threads that were in the category when the menu was built,
              // as the list is captured by value.
              for (const Snowflake channel : channels) app::mark_channel_read(app, channel);
            },
        .enabled = std::ranges::any_of(channels, [&](Snowflake one) { return has_news(app.store(), one); })}},
      std::move(folding),
      {guild_menu::channel_mute_item(app, id, "Mute Category", "Unmute Category"),
       guild_menu::channel_notifications_item(app, id, "Use Server Default")},
      move_items(app, guild, id, all),
      category_managing_items(app, id),
      {copy_item("Copy Category ID", to_string(id), icons::COPY_ID, "Category ID copied.")},
  });
}

MenuItems items(App& app, Snowflake id) {
  const Channel* channel = store::channel(app.store(), id);
  // An unknown channel or one without a guild gets no items. The builders above dereference
  // guild_id without asking again, so this check has to stay ahead of them.
  if (!channel || !channel->guild_id) return {};
  return channel->type == ChannelType::Category ? category_items(app, *channel) : channel_items(app, *channel);
}

}

void open(App& app, Snowflake channel, Vec2 at) {
  // Captures the id, not the Channel, so each run of this function looks the channel up anew and
  // copes with one that has been deleted.
  context_menu::open(app, {.id = "channel_menu", .at = at}, [=](App& app) { return items(app, channel); });
}

}
