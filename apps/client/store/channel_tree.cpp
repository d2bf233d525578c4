#include "store/channel_tree.h"

#include <algorithm>
#include <tuple>

#include "discord/model/flags.h"
#include "store/channels.h"
#include "store/names.h"
#include "store/notification_settings.h"
#include "store/permissions.h"
#include "store/read_states.h"
#include "store/writer.h"

namespace store {
namespace {

bool is_listed_type(ChannelType type) {
  using enum ChannelType;
  constexpr ChannelType LISTED[] = {Text, Voice, Category, Announcement, Stage, Directory, Forum, Media, ListedOther};
  return std::ranges::find(LISTED, type) != std::end(LISTED);
}

// A category may be deleted before its channels are updated.
const Channel* category_of(const Store& store, const Channel& place) {
  const Channel* category = place.parent_id ? channel(store, *place.parent_id) : nullptr;
  const bool fits = category && category->type == ChannelType::Category && category->guild_id == place.guild_id;
  return fits ? category : nullptr;
}

auto place_among_siblings(const Channel* channel) {
  return std::tuple(is_voice(channel->type), channel->position, channel->id);
}

bool is_hidden_as_muted(const Store& store, const Channel& place) {
  return guild_notifications(store, place.guild_id).hide_muted_channels && channel_notifications(store, place.id).muted;
}

// The server's badge counts a channel's mentions, so a channel with mentions must not be hidden.
bool has_mentions(const Store& store, const Channel& place) {
  const auto counts = [&](Snowflake id) {
    return channel_mention_count(store, id) > 0 && !is_archived(*channel(store, id));
  };
  return counts(place.id) || std::ranges::any_of(threads_of(store, place.id), counts);
}

// The guild's channels with the user's own choices applied, whether they may be seen or not.
std::vector<const Channel*> listed_channels(const Store& store, Snowflake guild, Snowflake with) {
  const auto wanted = [&](const Channel& channel) {
    if (!is_listed_type(channel.type) || channel.flags & channel_flag::NOT_LISTED) return false;
    if (channel.type == ChannelType::Category) return true;
    const Channel* category = category_of(store, channel);
    const bool is_muted = is_hidden_as_muted(store, channel) || (category && is_hidden_as_muted(store, *category));
    return (is_chosen(store, channel.id) && !is_muted) || channel.id == with || has_mentions(store, channel);
  };

  std::vector<const Channel*> channels;
  if (const auto* ids = look_up(store->guild_channels, guild))
    for (const Snowflake id : *ids)
      if (const Channel* known = channel(store, id); known && wanted(*known)) channels.push_back(known);
  return channels;
}

// A user who manages channels needs to see an empty category, to put channels into it.
bool waits_to_be_filled(const Store& store, const Channel& category) {
  const auto mine = my_channel_permissions(store, category.id);
  if (!mine || !mine->has(VIEW_CHANNEL) || !mine->has(MANAGE_CHANNELS)) return false;
  return std::ranges::none_of(store->guild_channels.at(*category.guild_id), [&](Snowflake id) {
    const Channel* other = channel(store, id);
    return other && other->parent_id == category.id;
  });
}

class TreeMaker {
 public:
  TreeMaker(const Store& store, Snowflake with) : store_(store), with_(with) {}

  std::vector<ChannelTreeEntry> make(Snowflake guild) {
    std::vector<const Channel*> categories;
    std::unordered_map<Snowflake, std::vector<const Channel*>> children;
    std::vector<const Channel*> top;
    for (const Channel* channel : listed_channels(store_, guild, with_)) {
      if (channel->type == ChannelType::Category)
        categories.push_back(channel);
      else if (can_view_channel(store_, channel->id))
        (category_of(store_, *channel) ? children[*channel->parent_id] : top).push_back(channel);
    }
    std::ranges::sort(categories, {}, [](const Channel* c) { return std::tuple(c->position, c->id); });

    add_siblings(top);
    for (const Channel* category : categories) {
      auto& inside = children[category->id];
      const bool is_hidden = is_hidden_as_muted(store_, *category);
      if (inside.empty() && (is_hidden || !waits_to_be_filled(store_, *category))) continue;
      add(ChannelTreeEntry::Category, *category, {});
      add_siblings(inside);
    }
    return std::move(entries_);
  }

 private:
  void add_siblings(std::vector<const Channel*>& siblings) {
    std::ranges::sort(siblings, {}, place_among_siblings);
    for (const Channel* channel : siblings) {
      add(ChannelTreeEntry::Channel, *channel, channel->parent_id);
      add_threads(*channel);
    }
  }

  void add_threads(const Channel& parent) {
    std::vector<const Channel*> threads;
    for (const Snowflake id : threads_of(store_, parent.id)) {
      const Channel* thread = channel(store_, id);
      if (!is_archived(*thread) && store_->joined_threads.contains(id)) threads.push_back(thread);
    }
    std::ranges::sort(threads, std::greater(), [](const Channel* t) { return t->last_message_id.value_or(t->id); });
    for (const Channel* thread : threads) add(ChannelTreeEntry::Thread, *thread, parent.parent_id);
  }

  void add(ChannelTreeEntry::Kind kind, const Channel& channel, std::optional<Snowflake> category) {
    entries_.push_back({.kind = kind,
                        .id = channel.id,
                        .type = channel.type,
                        .name = std::string(channel_display_name(store_, channel)),
                        .category = category});
  }

  const Store& store_;
  const Snowflake with_;  // shown although it is hidden
  std::vector<ChannelTreeEntry> entries_;
};

}

std::span<const ChannelTreeEntry> guild_channel_tree(const Store& store, Snowflake id) {
  const Guild* known = guild(store, id);
  if (!known) return {};
  auto& tree = guild_index(store, *known).tree;
  if (!tree) tree = TreeMaker(store, {}).make(id);
  return *tree;
}

std::vector<ChannelTreeEntry> guild_channel_tree_with(const Store& store, Snowflake guild, Snowflake hidden) {
  return TreeMaker(store, hidden).make(guild);
}

std::optional<Snowflake> first_text_channel(const Store& store, std::optional<Snowflake> view) {
  constexpr Snowflake FAVOURITES{1};
  if (!view) {
    const auto newest = private_channels_by_activity(store);
    return newest.empty() ? std::nullopt : std::optional(newest.front());
  }
  if (view == FAVOURITES) {
    for (const Favourite& favourite : store->favourites)
      if (const Channel* known = channel(store, favourite.channel); known && holds_messages(known->type))
        return known->id;
    return {};
  }
  for (const ChannelTreeEntry& entry : guild_channel_tree(store, *view))
    if (entry.kind == ChannelTreeEntry::Channel &&
        (entry.type == ChannelType::Text || entry.type == ChannelType::Announcement))
      return entry.id;
  return {};
}

std::vector<Snowflake> mentionable_channels(const Store& store, Snowflake guild) {
  std::vector<const Channel*> found;
  const auto add = [&](Snowflake id) {
    const Channel* known = channel(store, id);
    if (known && !known->name.empty() && !is_voice(known->type) && known->type != ChannelType::Category &&
        can_view_channel(store, id))
      found.push_back(known);
  };
  if (const auto* channels = look_up(store->guild_channels, guild))
    for (const Snowflake id : *channels) {
      add(id);
      for (const Snowflake thread : threads_of(store, id)) add(thread);
    }

  std::ranges::sort(found, {}, [&](const Channel* c) {
    const Channel* parent = c->parent_id ? channel(store, *c->parent_id) : nullptr;
    return std::tuple(is_thread(c->type), parent ? parent->position : -1, c->position, c->id);
  });
  std::vector<Snowflake> ids;
  for (const Channel* channel : found) ids.push_back(channel->id);
  return ids;
}

}
