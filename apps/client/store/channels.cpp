#include "store/channels.h"

#include <algorithm>

#include "discord/model/flags.h"
#include "discord/model/lenient.h"
#include "store/payload.h"
#include "store/read_states.h"
#include "store/typing.h"
#include "store/users.h"
#include "store/writer.h"

namespace store {
namespace {

bool is_private(const Channel& channel) {
  return !channel.guild_id && (channel.type == ChannelType::Dm || channel.type == ChannelType::GroupDm);
}

Snowflake latest(const Channel& channel) {
  return channel.last_message_id.value_or(channel.id);
}

void add_thread(Index& index, const Channel& thread) {
  if (!thread.parent_id) return;
  auto& threads = index.threads[*thread.parent_id];
  const auto place = std::ranges::lower_bound(threads, thread.id, std::greater());
  if (place == threads.end() || *place != thread.id) threads.insert(place, thread.id);
}

void remove_thread(Index& index, const Channel& thread) {
  if (!thread.parent_id) return;
  auto* threads = look_up(index.threads, *thread.parent_id);
  if (threads && std::erase(*threads, thread.id) && threads->empty()) index.threads.erase(*thread.parent_id);
}

bool same_place(const Channel& a, const Channel& b) {
  const bool thread = is_thread(a.type);
  return a.guild_id == b.guild_id && thread == is_thread(b.type) && is_private(a) == is_private(b) &&
         (!thread || a.parent_id == b.parent_id);
}

// Adds the channel to its list: its parent's threads, its guild's channels or the conversations.
void add_to_list(const Writer& writer, const Channel& channel, bool is_new) {
  if (is_thread(channel.type)) return add_thread(writer.index, channel);
  if (!channel.guild_id && !is_private(channel)) return;
  auto& list = channel.guild_id ? writer->guild_channels[*channel.guild_id] : writer.index.private_channels;
  if (is_new || std::ranges::find(list, channel.id) == list.end()) list.push_back(channel.id);
}

void remove_from_list(const Writer& writer, const Channel& channel) {
  if (is_thread(channel.type))
    remove_thread(writer.index, channel);
  else if (!channel.guild_id)
    std::erase(writer.index.private_channels, channel.id);
  else if (auto* siblings = look_up(writer->guild_channels, *channel.guild_id))
    std::erase(*siblings, channel.id);
}

// Whatever a dispatch says, a channel stays in its server.
bool is_claimed(const Channel& fresh, const Channel& known) {
  return known.guild_id && fresh.guild_id && fresh.guild_id != known.guild_id;
}

// A parent must be in the same server, and parents must not form a circle.
bool may_lie_in(const Writer& writer, const Channel& channel, Snowflake parent) {
  constexpr int MOST_LEVELS = 3;  // a thread, its channel, the channel's category
  for (int level = 0; level < MOST_LEVELS && parent != channel.id; ++level) {
    const Channel* known = look_up(writer->channels, parent);
    if (!known) return true;
    if (known->guild_id != channel.guild_id) return false;
    if (!known->parent_id) return true;
    parent = *known->parent_id;
  }
  return false;
}

// The known channel, for an update to be read into: updates may leave out what they don't change. They don't always say
// that a conversation is no longer a request, so that starts as false.
Channel as_known(const Store& store, Snowflake id) {
  const Channel* known = channel(store, id);
  Channel copy = known ? *known : Channel{};
  copy.recipients = {};
  copy.is_message_request = copy.is_spam = false;
  return copy;
}

void keep_known(Channel& fresh, const Channel& known) {
  if (!fresh.guild_id) fresh.guild_id = known.guild_id;
  fresh.last_message_id = std::max(fresh.last_message_id, known.last_message_id);
  if (fresh.recipients.empty()) fresh.recipients = known.recipients;
}

void mark_thread(Store& store, Snowflake id, bool joined, AsOf as_of) {
  const Writer writer(store, as_of);
  if (joined) {
    writer->joined_threads.insert(id);
  } else {
    writer->joined_threads.erase(id);
    writer->channel_notifications.erase(id);  // they came with my membership
  }
  if (const Channel* known = channel(store, id)) channel_changed(writer, *known);
}

// My record as a member of a thread also has my settings for the thread.
void put_thread_member(const Writer& writer, Snowflake thread, const json::Reader& member) {
  writer->joined_threads.insert(thread);
  put_thread_notifications(writer, thread, member);
}

void apply_thread_member(Store& store, Snowflake thread, const json::Reader& member, AsOf as_of) {
  put_thread_notifications(Writer(store, as_of), thread, member);
  if (!as_of.is_heard_again()) mark_thread(store, thread, true, as_of);
}

// A copy to walk through while the original shrinks.
std::vector<Snowflake> copied(std::span<const Snowflake> ids) {
  return {ids.begin(), ids.end()};
}

// A thread may be reported before its channel. If the two turn out to be in different servers, the thread isn't in this
// channel after all.
void remove_foreign_threads(const Writer& writer, const Channel& channel) {
  const auto* threads = look_up(writer.index.threads, channel.id);
  if (!threads) return;
  for (const Snowflake id : copied(*threads))
    if (Channel& thread = writer->channels.at(id); thread.guild_id != channel.guild_id) {
      remove_thread(writer.index, thread);
      thread.parent_id.reset();
    }
}

// Erases only the channel, not its threads.
void erase_one(const Writer& writer, Snowflake id) {
  writer.take_last_word(writer.index.dates.channels[id]);
  const auto place = writer->channels.find(id);
  if (place == writer->channels.end()) return;

  remove_from_list(writer, place->second);
  empty_voice_channel(writer, id);
  writer->joined_threads.erase(id);
  writer.index.histories.erase(id);
  writer.index.first_messages.erase(id);
  // A closed conversation may be opened again later.
  if (place->second.type != ChannelType::Dm) forget_read_mark(writer, id);
  writer->typing.erase(id);
  writer->channel_notifications.erase(id);
  writer.index.channel_permissions.erase(id);
  writer.index.joined_names.erase(id);
  writer->channels.erase(place);
}

// The newest message of a forum is its newest post.
void note_post(const Writer& writer, const Channel& post) {
  const Channel* forum = post.parent_id ? look_up(writer->channels, *post.parent_id) : nullptr;
  if (!forum || !is_forum(forum->type) || forum->last_message_id >= post.id) return;
  set_last_message(writer.store(), forum->id, post.id, writer.as_of());
  if (post.owner_id && is_me(writer.store(), *post.owner_id))
    mark_read_to(writer.store(), forum->id, post.id, writer.as_of());
}

// The payload says two things that the record doesn't: whether I am in the thread, and who the recipients are if they
// came as ids.
std::optional<Snowflake> take_channel(const Writer& writer, Channel&& fresh, const json::Reader& payload) {
  Store& store = writer.store();
  const Snowflake id = fresh.id;
  // An update that is heard again doesn't know whether I have left the thread since.
  const auto member = part(payload, "member");
  const bool is_joined = is_thread(fresh.type) && member && !writer.as_of().is_heard_again();
  if (is_private(fresh) && !guild_of(store, id)) {
    for (const User& recipient : fresh.recipients) meet_user(store, recipient, writer.as_of());
    read_recipient_ids(payload, fresh);
    resolve_recipients(writer, fresh);
  }
  if (!put_channel(writer, std::move(fresh))) return {};
  if (is_joined) put_thread_member(writer, id, *member);
  channel_changed(writer, writer->channels.at(id));
  note_post(writer, writer->channels.at(id));
  return id;
}

// If its channel has gone, the thread has gone, too.
bool take_news(const Writer& writer, const Channel& fresh) {
  Dates& dates = writer.index.dates;
  const bool has_lost_parent = fresh.parent_id && !writer->channels.contains(*fresh.parent_id);
  return writer.take_news(dates.channels[fresh.id]) &&
         (!has_lost_parent || dates.is_older(dates.channels[*fresh.parent_id], writer.as_of()));
}

const PrivateLists& private_lists(const Store& store) {
  const Index& index = Writer::index_of(store);
  if (index.private_lists) return *index.private_lists;
  PrivateLists& lists = index.private_lists.emplace();
  for (const Snowflake id : index.private_channels)
    (store->channels.at(id).is_message_request ? lists.requests : lists.by_activity).push_back(id);

  const auto newest_first = [&](Snowflake id) { return latest(store->channels.at(id)); };
  std::ranges::sort(lists.by_activity, std::greater(), newest_first);
  std::ranges::sort(lists.requests, std::greater(), newest_first);

  const auto is_pinned = [&](Snowflake id) {
    const auto* settings = look_up(store->channel_notifications, id);
    return settings && settings->flags & channel_settings_flag::PINNED;
  };
  std::ranges::copy_if(lists.by_activity, std::back_inserter(lists.conversations), is_pinned);
  std::ranges::copy_if(lists.by_activity, std::back_inserter(lists.conversations), std::not_fn(is_pinned));
  return lists;
}

}

void read_recipient_ids(const json::Reader& payload, Channel& channel) {
  for (const Snowflake id : payload.get<std::vector<Snowflake>>("recipient_ids"))
    channel.recipients.make().push_back({.id = id});
}

void resolve_recipients(const Writer& writer, Channel& channel) {
  std::erase_if(channel.recipients.make(), [&](User& recipient) {
    const User* known = look_up(writer->users, recipient.id);
    if (known) recipient = *known;
    return !known && recipient.username.empty();
  });
  // Some servers list me among the recipients. If I am the only one, it is a conversation with myself.
  if (writer->me && (channel.recipients.size() > 1 || channel.type == ChannelType::GroupDm))
    std::erase_if(channel.recipients.make(), [&](const User& recipient) { return recipient.id == writer->me->id; });
}

bool put_channel(const Writer& writer, Channel&& fresh) {
  const Channel* known = look_up(writer->channels, fresh.id);
  if (known && is_claimed(fresh, *known)) return false;
  // Some servers name a newer message without sending it.
  if (known && fresh.last_message_id > known->last_message_id) freeze_without(writer, fresh.id, *fresh.last_message_id);
  if (known) keep_known(fresh, *known);
  if (fresh.parent_id && !may_lie_in(writer, fresh, *fresh.parent_id)) fresh.parent_id.reset();
  if (known && !same_place(fresh, *known)) {
    remove_from_list(writer, *known);
    channel_changed(writer, *known);  // a conversation may move to a server
  }

  const Snowflake id = fresh.id;
  const auto [place, is_new] = writer->channels.insert_or_assign(id, std::move(fresh));
  remove_foreign_threads(writer, place->second);
  if (is_new) drop_mark_of_earlier_stay(writer, place->second);
  add_to_list(writer, place->second, is_new);
  return true;
}

Snowflake put_thread(const Writer& writer, std::optional<Snowflake> guild, json::Reader& reader) {
  const auto member = part(reader, "member");
  Channel thread;
  if (!take_or_skip(reader, thread, "thread") || !thread.id.value) return {};
  const Snowflake id = thread.id;
  if (guild) thread.guild_id = guild;
  if (!put_channel(writer, std::move(thread))) return {};
  if (member) put_thread_member(writer, id, *member);
  return id;
}

// Adds the thread that a message has started. If the thread is archived, the service reports it nowhere else.
void meet_thread(const Writer& writer, const Message& message) {
  if (!message.thread || !(message.flags & message_flag::HAS_THREAD)) return;
  const Channel* parent = look_up(writer->channels, message.channel_id);
  if (!parent || !is_thread(message.thread->type) || writer->channels.contains(message.thread->id)) return;
  if (!writer.take_news(writer.index.dates.channels[message.thread->id])) return;  // deleted since
  Channel thread = *message.thread;
  thread.guild_id = parent->guild_id;
  thread.parent_id = parent->id;
  put_channel(writer, std::move(thread));
  channel_changed(writer, writer->channels.at(message.thread->id));
}

void erase_channel(const Writer& writer, Snowflake id) {
  for (std::vector<Snowflake> going{id}; !going.empty();) {
    const Snowflake next = going.back();
    going.pop_back();
    if (const auto threads = writer.index.threads.extract(next))
      going.insert(going.end(), threads.mapped().begin(), threads.mapped().end());
    erase_one(writer, next);
  }
}

void erase_channels_of(const Writer& writer, Snowflake guild) {
  for (const Snowflake channel : std::exchange(writer->guild_channels[guild], {})) erase_channel(writer, channel);
  writer->guild_channels.erase(guild);
  // Threads whose channel was never reported.
  std::vector<Snowflake> left;
  for (const auto& [id, channel] : writer->channels)
    if (channel.guild_id == guild) left.push_back(id);
  for (const Snowflake thread : left) erase_channel(writer, thread);
}

void channel_changed(const Writer& writer, const Channel& channel) {
  if (channel.guild_id) {
    writer.guild_changed(*channel.guild_id);
  } else {
    writer.index.channel_permissions.erase(channel.id);
    writer.index.direct_messages.reset();
    writer.names_changed();
    writer.private_channels_changed();
  }
  writer.reads_changed(channel);
}

const Channel* channel(const Store& store, Snowflake id) {
  return look_up(store->channels, id);
}

const Channel* main_channel(const Store& store, Snowflake id) {
  const Channel* known = channel(store, id);
  if (!known || !is_thread(known->type)) return known;
  return known->parent_id ? channel(store, *known->parent_id) : nullptr;
}

std::optional<Snowflake> guild_of(const Store& store, Snowflake id) {
  const Channel* known = channel(store, id);
  return known ? known->guild_id : std::nullopt;
}

std::optional<Snowflake> guild_of(const Store& store, const Message& message) {
  return message.guild_id ? message.guild_id : guild_of(store, message.channel_id);
}

std::span<const Snowflake> threads_of(const Store& store, Snowflake parent) {
  const auto* threads = look_up(Writer::index_of(store).threads, parent);
  return threads ? std::span(*threads) : std::span<const Snowflake>();
}

const Channel* direct_message_with(const Store& store, Snowflake user) {
  const Index& index = Writer::index_of(store);
  if (!index.direct_messages) {
    index.direct_messages.emplace();
    for (const Snowflake id : index.private_channels) {
      const Channel& channel = store->channels.at(id);
      if (channel.type == ChannelType::Dm && !channel.recipients.empty())
        index.direct_messages->try_emplace(channel.recipients[0].id, id);
    }
  }
  const Snowflake* id = look_up(*index.direct_messages, user);
  return id ? channel(store, *id) : nullptr;
}

std::span<const Snowflake> private_channels_by_activity(const Store& store) {
  return private_lists(store).by_activity;
}

std::span<const Snowflake> conversations(const Store& store) {
  return private_lists(store).conversations;
}

std::span<const Snowflake> message_requests(const Store& store) {
  return private_lists(store).requests;
}

bool is_request(const Store& store, Snowflake id) {
  const Channel* known = channel(store, id);
  return known && known->is_message_request;
}

std::optional<Snowflake> apply_channel_update(Store& store, json::Reader& reader, AsOf as_of) {
  const json::Reader payload = reader;
  Channel fresh = as_known(store, reader.get<Snowflake>("id"));
  if (!take_or_skip(reader, fresh, "channel") || !fresh.id.value) return {};
  const Writer writer(store, as_of);
  if (take_news(writer, fresh)) return take_channel(writer, std::move(fresh), payload);
  return channel(store, fresh.id) ? std::optional(fresh.id) : std::nullopt;
}

void put_back_channel(Store& store, Channel gone, AsOf as_of) {
  const Writer writer(store, as_of);
  const Snowflake id = gone.id;
  const bool has_place = gone.parent_id ? writer->channels.contains(*gone.parent_id) : !is_thread(gone.type);
  if (writer->channels.contains(id) || !has_place) return;
  put_channel(writer, std::move(gone));
  channel_changed(writer, writer->channels.at(id));
}

void remove_channel(Store& store, Snowflake id, AsOf as_of) {
  const Writer writer(store, as_of);
  if (!writer.take_last_word(writer.index.dates.channels[id])) return;
  const Channel* known = channel(store, id);
  // Its threads may have been reported after it was removed here.
  if (const auto threads = threads_of(store, id); !known && !threads.empty()) known = channel(store, threads[0]);
  if (!known) return;
  const Channel gone{.id = id, .guild_id = known->guild_id};
  erase_channel(writer, id);
  channel_changed(writer, gone);
}

void apply_recipient_change(Store& store, std::string_view event, json::Reader& reader, AsOf as_of) {
  const Writer writer(store, as_of);
  const auto id = reader.get<Snowflake>("channel_id");
  writer.take_news(writer.index.dates.channels[id]);
  Channel* known = look_up(writer->channels, id);
  auto payload = part(reader, "user");
  User recipient;
  if (!known || !payload || !take(*payload, recipient) || !recipient.id.value) return;
  std::erase_if(known->recipients.make(), [&](const User& other) { return other.id == recipient.id; });
  clear_typing(store, id, recipient.id, as_of);
  if (event == "CHANNEL_RECIPIENT_ADD" && !is_me(store, recipient.id)) {
    meet_user(store, recipient, as_of);
    known->recipients.make().push_back(as_known(store, recipient));
  }
  channel_changed(writer, *known);
}

void put_message_request(Store& store, Channel channel, bool is_request, AsOf as_of) {
  const Writer writer(store, as_of);
  const Snowflake id = channel.id;
  if (!writer.take_news(writer.index.dates.channels[id])) return;
  put_back_channel(store, std::move(channel), as_of);
  if (Channel* known = look_up(writer->channels, id)) known->is_message_request = is_request;
  writer.private_channels_changed();
}

void apply_thread_list_sync(Store& store, json::Reader& reader, AsOf as_of) {
  const Writer writer(store, as_of);
  const auto guild = reader.get<Snowflake>("guild_id");
  const auto* channels = look_up(writer->guild_channels, guild);
  if (!channels) return;
  auto parents = reader.get<std::vector<Snowflake>>("channel_ids");
  if (parents.empty()) parents = *channels;

  std::unordered_set<Snowflake> still_there;
  for_each(part(reader, "threads"),
           [&](json::Reader& thread) { still_there.insert(put_thread(writer, guild, thread)); });
  for (const Snowflake thread : still_there) writer.take_news(writer.index.dates.channels[thread]);
  for (const Snowflake parent : parents)
    for (const Snowflake thread : copied(threads_of(store, parent)))
      if (const Channel& known = writer->channels.at(thread);
          known.guild_id == guild && !still_there.contains(thread) && !is_archived(known))
        erase_channel(writer, thread);
  for_each(part(reader, "members"), [&](json::Reader& member) {
    const auto thread = member.get<Snowflake>("id");
    if (writer->channels.contains(thread)) put_thread_member(writer, thread, member);
  });
  writer.guild_changed(guild);
}

void apply_thread_member_update(Store& store, json::Reader& member, AsOf as_of) {
  if (const auto thread = member.get<Snowflake>("id"); thread.value) apply_thread_member(store, thread, member, as_of);
}

void apply_thread_members_update(Store& store, json::Reader& reader, AsOf as_of) {
  if (!store->me) return;
  const auto thread = reader.get<Snowflake>("id");
  for_each(part(reader, "added_members"), [&](json::Reader& member) {
    if (is_me(store, member.get<Snowflake>("user_id"))) apply_thread_member(store, thread, member, as_of);
  });
  for (const Snowflake user : reader.get<std::vector<Snowflake>>("removed_member_ids"))
    if (is_me(store, user)) mark_thread(store, thread, false, as_of);
}

std::vector<ChannelPlace> place_channels(Store& store, std::span<const ChannelPlace> places, AsOf as_of) {
  const Writer writer(store, as_of);
  std::vector<ChannelPlace> before;
  for (const ChannelPlace& place : places) {
    const Channel* known = look_up(writer->channels, place.channel);
    if (!known || !writer.take_news(writer.index.dates.channels[place.channel])) continue;
    before.push_back({known->id, known->position, known->parent_id});
    Channel moved = *known;
    moved.position = place.position;
    moved.parent_id = place.parent;
    put_channel(writer, std::move(moved));
    channel_changed(writer, *known);
  }
  return before;
}

void set_overwrite(Store& store, Snowflake id, const PermissionOverwrite& overwrite, AsOf as_of) {
  const Writer writer(store, as_of);
  Channel* known = look_up(writer->channels, id);
  if (!known || !writer.take_news(writer.index.dates.channels[id])) return;
  auto& overwrites = known->permission_overwrites;
  const auto place = std::ranges::find(overwrites, overwrite.id, &PermissionOverwrite::id);
  if (place == overwrites.end())
    overwrites.push_back(overwrite);
  else
    *place = overwrite;
  channel_changed(writer, *known);
}

void remove_overwrite(Store& store, Snowflake id, Snowflake target, AsOf as_of) {
  const Writer writer(store, as_of);
  Channel* known = look_up(writer->channels, id);
  if (!known || !writer.take_news(writer.index.dates.channels[id])) return;
  std::erase_if(known->permission_overwrites, [&](const auto& overwrite) { return overwrite.id == target; });
  channel_changed(writer, *known);
}

void remove_forum_tag(Store& store, Snowflake id, Snowflake tag, AsOf as_of) {
  const Writer writer(store, as_of);
  Channel* known = look_up(writer->channels, id);
  if (!known || !writer.take_news(writer.index.dates.channels[id])) return;
  std::erase_if(known->available_tags.make(), [&](const ForumTag& other) { return other.id == tag; });
  ++writer->revisions.channels;
}

}
