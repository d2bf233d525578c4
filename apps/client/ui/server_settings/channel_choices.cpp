/*
 * Gathers the channels that a setting can point to, in display order, and turns them into entries
 * for a select box. Filtering and sorting happen in one place, and the entries keep that order.
 */
#include "ui/server_settings/channel_choices.h"

#include <algorithm>
#include <tuple>

#include "store/channels.h"
#include "store/names.h"
#include "store/permissions.h"
#include "ui/widgets/channel_icon.h"

namespace ui::server_settings {
namespace {

const Channel* parent_of(const store::Store& store, const Channel& channel) {
  return channel.parent_id ? store::channel(store, *channel.parent_id) : nullptr;
}

}

std::vector<const Channel*> sorted_channels(const store::Store& store, Snowflake guild,
                                            std::initializer_list<ChannelType> types, std::optional<Snowflake> chosen) {
  const auto listed = store->guild_channels.find(guild);
  // A guild that the store has no channels for gives an empty list.
  if (listed == store->guild_channels.end()) return {};
  // Tuples compare from left to right: the category's position, then the channel's own, then the
  // id to settle ties.
  std::vector<std::tuple<int32_t, int32_t, Snowflake, const Channel*>> places;
  const auto offer = [&](Snowflake id) {
    const Channel* channel = store::channel(store, id);
    if (!channel || std::ranges::count(types, channel->type) == 0) return;
    // The chosen channel skips the check of rights but not the check of its type above.
    if (id != chosen && !store::can_view_channel(store, id)) return;
    const Channel* parent = parent_of(store, *channel);
    // The -1 puts channels without a category ahead of a category at position 0.
    places.emplace_back(parent ? parent->position : -1, channel->position, id, channel);
  };
  const bool wants_threads = std::ranges::any_of(types, is_thread);
  for (const Snowflake id : listed->second) {
    offer(id);
    // A thread's parent is its channel, so threads sort by that channel's position.
    if (wants_threads) std::ranges::for_each(store::threads_of(store, id), offer);
  }
  std::ranges::sort(places);
  std::vector<const Channel*> channels;
  for (const auto& place : places) channels.push_back(std::get<const Channel*>(place));
  return channels;
}

std::vector<ChannelChoice> channel_choices(const store::Store& store, Snowflake guild,
                                           std::initializer_list<ChannelType> types, std::optional<Snowflake> chosen,
                                           const Caption& none) {
  const auto channels = sorted_channels(store, guild, types, chosen);
  std::vector<ChannelChoice> choices;
  // One more than the channels, for the choice of none.
  choices.reserve(channels.size() + 1);
  if (!none.empty()) choices.push_back({std::nullopt, none});
  for (const Channel* channel : channels) {
    const Channel* parent = parent_of(store, *channel);
    choices.push_back({.value = channel->id,
                       .text = store::channel_display_name(store, *channel),
                       .icon = channel_icon(channel->type),
                       .note = parent ? store::channel_display_name(store, *parent) : std::string_view()});
  }
  return choices;
}

}
