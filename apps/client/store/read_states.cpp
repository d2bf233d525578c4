#include "store/read_states.h"

#include <algorithm>

#include "base/json/reader.h"
#include "discord/model/flags.h"
#include "store/channels.h"
#include "store/guilds.h"
#include "store/members.h"
#include "store/messages.h"
#include "store/notification_settings.h"
#include "store/payload.h"
#include "store/permissions.h"
#include "store/users.h"
#include "store/voice_states.h"
#include "store/writer.h"

namespace store {
namespace {

GuildIndex* known_guild(const Store& store, Snowflake id) {
  const Guild* known = guild(store, id);
  return known ? &guild_index(store, *known) : nullptr;
}

template <class Step> void for_each_channel(const Store& store, Snowflake guild, Step step) {
  if (const auto* channels = look_up(store->guild_channels, guild))
    for (const Snowflake channel : *channels) {
      step(channel);
      for (const Snowflake thread : threads_of(store, channel))
        if (!is_archived(store->channels.at(thread))) step(thread);
    }
}

void read_state_changed(const Writer& writer, const Store& store, Snowflake id) {
  const Channel* known = channel(store, id);
  writer.reads_changed(known ? *known : Channel{});
  // A hidden channel shows while it has mentions.
  if (GuildIndex* guild = known && known->guild_id ? look_up(writer.index.guilds, *known->guild_id) : nullptr) {
    guild->tree.reset();
    guild->voice.reset();
  }
}

// The service doesn't say which messages it has counted, so its number stays until the last of them is read.
void read_mentions(const Writer& writer, Snowflake channel, Snowflake read_to) {
  Mentions& mentions = writer.index.counted_mentions[channel];
  uint32_t& count = read_mark(writer, channel).mention_count;
  if (read_to >= mentions.told_to) count = uint32_t(mentions.heard.size());
  count -= uint32_t(std::erase_if(mentions.heard, [=](Snowflake id) { return id <= read_to; }));
}

}

ReadState& read_mark(const Writer& writer, Snowflake channel) {
  writer.index.dates.read_marks[channel] = writer.index.dates.now;
  return writer->read_states[channel];
}

void forget_read_mark(const Writer& writer, Snowflake channel) {
  writer->read_states.erase(channel);
  writer.index.counted_mentions.erase(channel);
}

void tell_mentions(const Writer& writer, Snowflake id, uint32_t count) {
  const Channel* known = channel(writer.store(), id);
  writer->read_states[id].mention_count = count;
  writer.index.counted_mentions[id] = {known ? known->last_message_id.value_or(Snowflake{}) : Snowflake{}, {}};
}

// Nothing says which server an archived thread belongs to, so its mark is still there when I join that server again.
void drop_mark_of_earlier_stay(const Writer& writer, const Channel& channel) {
  const Dates& dates = writer.index.dates;
  const uint32_t* left = channel.guild_id ? look_up(dates.left_guilds, *channel.guild_id) : nullptr;
  const uint32_t* written = look_up(dates.read_marks, channel.id);
  if (left && (!written || *written < *left)) forget_read_mark(writer, channel.id);
}

Snowflake read_up_to(const Store& store, const Channel& channel) {
  const auto* state = look_up(store->read_states, channel.id);
  if (state && state->last_message_id) return *state->last_message_id;
  if (!channel.guild_id || !store->me) return {};
  const Member* me = member(store, channel.guild_id, store->me->id);
  return me ? me->joined : Snowflake{};
}

bool has_unread_messages(const Store& store, Snowflake id) {
  const Channel* known = channel(store, id);
  if (!known || !known->last_message_id) return false;
  if (is_thread(known->type) && !store->joined_threads.contains(id)) return false;
  return *known->last_message_id > read_up_to(store, *known) && can_view_channel(store, id);
}

bool channel_unread(const Store& store, Snowflake id) {
  return has_unread_messages(store, id) && (mention_count(store, id) > 0 || !is_unread_by_mentions(store, id));
}

uint32_t mention_count(const Store& store, Snowflake channel) {
  const auto* state = look_up(store->read_states, channel);
  return state ? state->mention_count : 0;
}

uint32_t channel_mention_count(const Store& store, Snowflake id) {
  const uint32_t count = mention_count(store, id);
  const Channel* known = count ? channel(store, id) : nullptr;
  if (!known || known->is_spam || known->flags & channel_flag::NO_MENTION_COUNT || !allows(store, id, VIEW_CHANNEL))
    return 0;
  return is_voice(known->type) && !allows(store, id, CONNECT) ? 0 : count;
}

bool guild_has_unread(const Store& store, Snowflake id) {
  GuildIndex* index = known_guild(store, id);
  if (!index) return false;
  if (!index->unread) {
    bool unread = false;
    for_each_channel(store, id, [&](Snowflake channel) {
      unread =
          unread || (channel_unread(store, channel) && is_chosen(store, channel) && !channel_muted(store, channel));
    });
    index->unread = unread;
  }
  return *index->unread;
}

uint32_t guild_mention_count(const Store& store, Snowflake id) {
  GuildIndex* index = known_guild(store, id);
  if (!index) return 0;
  if (!index->mentions) {
    uint32_t mentions = 0;
    for_each_channel(store, id, [&](Snowflake channel) { mentions += channel_mention_count(store, channel); });
    index->mentions = mentions;
  }
  return *index->mentions;
}

uint32_t unread_mention_count(const Store& store) {
  auto& mentions = Writer::index_of(store).mentions;
  if (!mentions) {
    mentions = 0;
    for (const auto& [id, state] : store->read_states)
      if (const Channel* known = state.mention_count ? channel(store, id) : nullptr; known && !is_archived(*known))
        *mentions += channel_mention_count(store, id);
  }
  return *mentions;
}

std::optional<Snowflake> mark_channel_read(Store& store, Snowflake id) {
  const Channel* known = channel(store, id);
  std::optional<Snowflake> newest = known ? known->last_message_id : std::nullopt;
  if (const auto* history = newest ? nullptr : look_up(Writer::index_of(store).histories, id))
    for (const Message& message : history->messages)
      if (!message.pending && !message.failed) newest = message.id;
  if (!newest) return {};

  const Writer writer(store, AsOf::mine());
  ReadState& state = read_mark(writer, id);
  if (state.last_message_id >= newest && state.mention_count == 0) return {};
  state.last_message_id = std::max(state.last_message_id, newest);
  state.mention_count = 0;
  writer.index.counted_mentions.erase(id);
  read_state_changed(writer, store, id);
  return newest;
}

void mark_read_to(Store& store, Snowflake id, Snowflake message, AsOf as_of) {
  const Writer writer(store, as_of);
  ReadState& state = read_mark(writer, id);
  if (state.last_message_id >= message) return;
  state.last_message_id = message;
  read_mentions(writer, id, message);
  read_state_changed(writer, store, id);
}

void set_last_read(Store& store, Snowflake channel, Snowflake message) {
  const Writer writer(store, AsOf::mine());
  read_mark(writer, channel).last_message_id = message;
  read_state_changed(writer, store, channel);
}

void set_last_message(Store& store, Snowflake id, Snowflake message, AsOf as_of) {
  const Writer writer(store, as_of);
  Channel* known = look_up(writer->channels, id);
  if (!known || known->last_message_id >= message) return;
  known->last_message_id = message;
  freeze_without(writer, id, message);
  if (is_thread(known->type)) {
    writer.take_news(writer.index.dates.channels[id]);
    // The service sends no THREAD_UPDATE for a new message. The message that the thread began with has the thread's id,
    // and doesn't count.
    if (message != id) ++known->message_count;
  }
  writer.reads_changed(*known);
  if (!known->guild_id)
    writer.private_channels_changed();
  else if (GuildIndex* guild = is_thread(known->type) ? look_up(writer.index.guilds, *known->guild_id) : nullptr)
    guild->tree.reset();  // its threads are sorted by their last messages
}

void add_mention(Store& store, Snowflake channel, Snowflake message, AsOf as_of) {
  const Writer writer(store, as_of);
  ++read_mark(writer, channel).mention_count;
  writer.index.counted_mentions[channel].heard.push_back(message);
  read_state_changed(writer, store, channel);
}

bool drop_mention(Store& store, Snowflake channel, Snowflake id, AsOf as_of) {
  const Writer writer(store, as_of);
  ReadState* state = look_up(writer->read_states, channel);
  if (!state || state->mention_count == 0 || id <= state->last_message_id) return true;
  auto& heard = writer.index.counted_mentions[channel].heard;
  if (!std::erase(heard, id)) {
    if (heard.size() >= state->mention_count) return true;  // `heard` has all that count, and lacks this one
    const Message* known = message(store, channel, id);
    if (!known || known->deleted || !names_me(store, *known)) return known;
  }
  --state->mention_count;
  read_state_changed(writer, store, channel);
  return true;
}

void recount_mentions(Store& store, Snowflake channel) {
  const Writer writer(store, AsOf::now());
  ReadState* state = look_up(writer->read_states, channel);
  const HistoryState& list = writer.index.histories.at(channel);
  if (!state) return;
  const Snowflake read_to = state->last_message_id.value_or(Snowflake{});
  if (!list.has_all_after(read_to)) return;
  std::vector<Snowflake> left;
  for (const Message& message : list.messages)
    if (message.id > read_to && !message.deleted && names_me(store, message)) left.push_back(message.id);
  if (left.size() > state->mention_count) return;  // the service may not count all of them
  state->mention_count = uint32_t(left.size());
  writer.index.counted_mentions[channel].heard = std::move(left);
  read_state_changed(writer, store, channel);
}

void apply_message_ack(Store& store, json::Reader& reader, AsOf as_of) {
  const auto channel = reader.get<Snowflake>("channel_id"), message = reader.get<Snowflake>("message_id");
  if (!channel.value || !message.value) return;
  const Writer writer(store, as_of);
  read_mark(writer, channel).last_message_id = message;
  read_mentions(writer, channel, message);
  const auto count = reader.get<std::optional<uint32_t>>("mention_count");
  if (count && count != mention_count(store, channel)) tell_mentions(writer, channel, *count);
  read_state_changed(writer, store, channel);
}

void apply_passive_update(Store& store, json::Reader& reader, AsOf as_of) {
  const auto guild = reader.get<Snowflake>("guild_id");
  if (!store->guilds.contains(guild)) return;
  for_each(part(reader, "updated_channels"), [&](json::Reader& channel) {
    if (const auto last = channel.get<Snowflake>("last_message_id"); last.value)
      set_last_message(store, channel.get<Snowflake>("id"), last, as_of);
  });
  if (!as_of.is_heard_again())  // they may have come back since
    for (const Snowflake user : reader.get<std::vector<Snowflake>>("removed_voice_states"))
      leave_voice(Writer(store, as_of), guild, user);
  for_each(part(reader, "updated_voice_states"),
           [&](json::Reader& state) { apply_voice_state(store, guild, state, as_of); });
  for_each(part(reader, "updated_members"),
           [&](json::Reader& member) { apply_member_update(store, guild, member, as_of); });
}

}
