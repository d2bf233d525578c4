/*
 * Builds a second Store from READY and puts it in the place of the old one. read_ready fills the
 * new store without touching the old; take_ready then moves over what READY doesn't bring, raises
 * the revisions and swaps the two. Parts of READY that lean on others are held back until the rest
 * is read. apply_ready_supplemental works differently: it applies its payload straight to the
 * store in use, stamped with the given AsOf.
 */
#include "store/apply_ready.h"

#include "base/json/record.h"
#include "discord/model/lenient.h"
#include "store/channels.h"
#include "store/members.h"
#include "store/notification_settings.h"
#include "store/payload.h"
#include "store/presences.h"
#include "store/relationships.h"
#include "store/users.h"
#include "store/voice_states.h"
#include "store/writer.h"

namespace store {
namespace {

// Some lists come as {"entries": […], "version": …}.
template <class Step> void for_each_entry(json::Reader& list, Step step) {
  if (list.next() == json::Kind::Object)
    for_each(part(list, "entries"), step);
  else
    for_each(list, step);
}

// READY names only a few members. Of the others, this keeps those whose roles I am changing, and those who wrote a
// message in a list or are mentioned there.
void keep_members(const Writer& from, const Writer& into) {
  const auto keep = [&](Snowflake guild, Snowflake user) {
    const Member* known = into->guilds.contains(guild) ? member(from.store(), guild, user) : nullptr;
    if (known) into->members[guild].try_emplace(user, *known);
  };
  const Dates& dates = from.index.dates;
  for (const auto& [guild, members] : dates.members)
    for (const auto& [user, date] : members)
      if (dates.has_unanswered_change(date.roles)) keep(guild, user);
  // keep has already moved the histories, so they are looked up in the new store, while the guild
  // and the member still come from the old.
  for (const auto& [channel, history] : into.index.histories)
    if (const auto guild = guild_of(from.store(), channel))
      for (const Message& message : history.messages) {
        keep(*guild, message.author.id);
        for (const User& mentioned : message.mentions) keep(*guild, mentioned.id);
      }

  into->member_lists = std::move(from->member_lists);
  std::erase_if(into->member_lists, [&](const auto& list) { return !into->guilds.contains(list.first.first); });
}

// During an outage READY only names the server. What was known of it stays until the server comes back.
void keep_unavailable(const Writer& from, const Writer& into) {
  for (auto& [id, guild] : into->guilds) {
    const Guild* known = look_up(from->guilds, id);
    if (!guild.unavailable || !known) continue;
    // The copy replaces READY's bare entry, flag included, so unavailable has to be set again.
    guild = *known;
    guild.unavailable = true;
    into->members[id] = std::move(from->members[id]);
    for (const auto& [channel, record] : from->channels) {
      if (record.guild_id != id) continue;
      // Channels are copied, not moved: guild_of still looks them up in the old store when
      // keep_members runs afterwards.
      put_channel(into, Channel(record));
      if (from->joined_threads.contains(channel)) into->joined_threads.insert(channel);
    }
    into->guild_channels[id] = std::move(from->guild_channels[id]);  // in their order
  }
}

// Keeps what READY doesn't bring: values from the settings, words in the interface's language, the message lists, and
// what I am changing.
void keep(const Writer& from, const Writer& into) {
  into->own_status = std::move(from->own_status);
  into->own_custom_status = std::move(from->own_custom_status);
  into->color_saturation = from->color_saturation;
  into->show_favourites = from->show_favourites;
  into->favourites = std::move(from->favourites);
  // An empty list also means that READY brought no folders, so the known ones stay.
  if (into->guild_folders.empty()) into->guild_folders = std::move(from->guild_folders);

  into.index.unnamed = from.index.unnamed;
  into.index.someone = from.index.someone;
  into.index.histories = std::move(from.index.histories);
  for (auto& [channel, history] : into.index.histories) {
    freeze(history);
    history.load_error.clear();
  }
  into.index.page_questions = from.index.page_questions;
  into.index.has_nitro_subscription = from.index.has_nitro_subscription;
  keep_unavailable(from, into);
  keep_members(from, into);
  // is_now() adds 0 or 1: a date of 7 becomes 8 for a READY applied as of now and stays 7
  // otherwise.
  const uint32_t now = from.index.dates.now + from.as_of().is_now();
  // Comes last because keep_members asks the old dates about unanswered changes, and the changes
  // leave them here. The dates of single members aren't carried over.
  into.index.dates = {.now = now, .all = now, .changes = std::move(from.index.dates.changes)};
}

// Counts on from the old store's revisions. The new store's own start afresh and could repeat a
// number that a reader has already seen, who would then miss the change.
Revisions next(Revisions all) {
  for (uint32_t* revision : {&all.guilds, &all.channels, &all.people, &all.relationships, &all.presences,
                             &all.read_states, &all.voice, &all.settings})
    ++*revision;
  return all;
}

struct ReadStateEntry {
  Snowflake id, last_message_id;
  uint32_t mention_count = 0;
  uint8_t read_state_type = 0;  // 0: of a channel
};

constexpr json::Fields read_state_fields{
    json::field<&ReadStateEntry::id>("id"),
    json::nullable<&ReadStateEntry::last_message_id>("last_message_id"),
    json::nullable<&ReadStateEntry::mention_count>("mention_count"),
    json::nullable<&ReadStateEntry::read_state_type>("read_state_type"),
};

bool read(json::Reader& reader, ReadStateEntry& entry) {
  return read_state_fields.read(reader, entry, "ReadState");
}

void put_read_state(const Writer& writer, json::Reader& reader) {
  ReadStateEntry entry;
  // Only entries of type 0 belong to channels; the others would put their ids among the channels'
  // read states.
  if (!take_or_skip(reader, entry, "read state") || !entry.id.value || entry.read_state_type) return;
  if (entry.last_message_id.value) writer->read_states[entry.id].last_message_id = entry.last_message_id;
  if (entry.mention_count) tell_mentions(writer, entry.id, entry.mention_count);
}

GuildFolder read_folder(const json::Reader& folder) {
  return {.id = folder.get<std::optional<int64_t>>("id"),
          .guild_ids = folder.get<std::vector<Snowflake>>("guild_ids"),
          .name = folder.get<std::optional<std::string>>("name"),
          .color = folder.get<std::optional<uint32_t>>("color")};
}

void read_folders(const Writer& writer, const json::Reader& settings) {
  std::vector<GuildFolder> folders;
  for_each(part(settings, "guild_folders"), [&](json::Reader& folder) { folders.push_back(read_folder(folder)); });
  if (!folders.empty()) writer->guild_folders = std::move(folders);
}

// One list of members for each guild, in the order of the guilds.
void apply_merged_members(Store& store, std::optional<json::Reader> lists, const std::vector<Snowflake>& guilds,
                          AsOf as_of) {
  if (!lists || lists->next() != json::Kind::List) return;
  size_t place = 0;
  // place moves on for each list, also for a guild of 0. With guilds 5, 0, 9 the second list is
  // skipped and the third still goes to 9. Lists beyond the last guild are left out.
  for (json::Items item(*lists); item.next() && place < guilds.size(); ++place) {
    const Snowflake guild = guilds[place];
    if (guild.value) for_each(*lists, [&](json::Reader& member) { apply_member_update(store, guild, member, as_of); });
  }
}

// Reads one payload into an empty store, and only once, since read moves guilds_ away at its end.
// merged_members and read_state are only remembered when they come by; the other parts are applied
// at once, in the payload's order.
class Ready {
 public:
  explicit Ready(Store& store) : store_(store), writer_(store, as_of_) {}

  void read(json::Reader& reader) {
    for (json::Members member(reader); member.next();) read_part(member.key, reader);
    apply_merged_members(store_, merged_members_, guilds_, as_of_);
    if (read_states_) for_each_entry(*read_states_, [&](json::Reader& state) { put_read_state(writer_, state); });
    // Waits until here because "users" may come after "private_channels", and a channel can name
    // its recipients by id alone.
    for (const Snowflake id : writer_.index.private_channels) resolve_recipients(writer_, writer_->channels.at(id));
    // The zeros kept the places for the merged members; now that those are applied, they would
    // only pose as guilds.
    std::erase(guilds_, Snowflake{});
    writer_.index.joined_guilds = std::move(guilds_);
    forget_answers();
  }

 private:
  void read_part(std::string_view key, json::Reader& reader) {
    if (key == "user") {
      User me;
      if (take_or_skip(reader, me, "own user")) writer_->me = std::move(me);
    } else if (key == "session_id") {
      take(reader, writer_->gateway_session_id);
    } else if (key == "guilds") {
      put_guilds(reader);
    } else if (key == "users") {
      for_each(reader, [&](json::Reader& user) { put_user(user); });
    } else if (key == "private_channels") {
      for_each(reader, [&](json::Reader& channel) { put_private_channel(channel); });
    } else if (key == "merged_members") {
      merged_members_ = reader;
    } else if (key == "relationships") {
      for_each(reader, [&](json::Reader& relationship) { apply_relationship(store_, relationship, as_of_); });
    } else if (key == "presences") {
      for_each(reader, [&](json::Reader& presence) { apply_presence(store_, presence, as_of_); });
    } else if (key == "read_state") {
      read_states_ = reader;
    } else if (key == "user_guild_settings") {
      for_each_entry(reader, [&](json::Reader& entry) { apply_guild_settings_update(store_, entry, as_of_); });
    } else if (key == "user_settings") {
      read_folders(writer_, reader);
    } else if (key == "sessions") {
      apply_sessions_replace(store_, reader, as_of_);
    }
  }

  void put_guilds(json::Reader& list) {
    if (list.next() != json::Kind::List) return;
    for (json::Items item(list); item.next();)
      guilds_.push_back(list.next() == json::Kind::Object ? put_guild(store_, list, as_of_) : Snowflake{});
  }

  void put_user(json::Reader& reader) {
    User user;
    // A user without a name is left out, so it can't overwrite one that has been read in full.
    if (take_or_skip(reader, user, "user") && !user.username.empty()) {
      const Snowflake id = user.id;
      writer_->users.insert_or_assign(id, std::move(user));
    }
  }

  void put_private_channel(json::Reader& reader) {
    // take_or_skip moves the reader past the channel, so a copy is kept for read_recipient_ids to
    // look at the same object again.
    const json::Reader payload = reader;
    Channel channel;
    if (!take_or_skip(reader, channel, "private channel") || !channel.id.value) return;
    for (const User& recipient : channel.recipients) meet_user(store_, recipient, as_of_);
    read_recipient_ids(payload, channel);
    put_channel(writer_, std::move(channel));
  }

  // Drops what was sorted and counted while only half of READY had been read.
  void forget_answers() {
    writer_.index.guilds.clear();
    writer_.index.channel_permissions.clear();
    writer_.index.private_lists.reset();
    writer_.index.joined_names.clear();
  }

  // Has to stay above writer_, which is built from it: members are initialised in the order of
  // their declaration.
  const AsOf as_of_ = AsOf::before_everything();  // nothing is known yet that could be newer
  Store& store_;
  Writer writer_;
  std::vector<Snowflake> guilds_;                             // in the payload's order; 0: one without an id
  std::optional<json::Reader> merged_members_, read_states_;  // read last, since they need the guilds and channels
};

}

Store read_ready(json::Reader& reader) {
  Store read;
  Ready(read).read(reader);
  return read;
}

// Leaves the old store's remains in read, already without what was moved, so read mustn't be used
// as a store afterwards. Pointers into the old store have to be looked up again.
void take_ready(Store& store, Store& read, AsOf as_of) {
  const Writer before(store, as_of), writer(read, as_of);
  if (as_of.is_before_everything())
    for (auto& [channel, state] : writer->read_states) state.mention_count = 0;  // they may have been read since
  keep(before, writer);
  writer->revisions = next(before->revisions);
  order_guilds(writer);
  // The histories come from the old store, so threads that their messages carry may be missing
  // from the new one.
  for (const auto& [channel, history] : writer.index.histories)
    for (const Message& message : history.messages) meet_thread(writer, message);
  // The data and the index are swapped together, since the index holds answers worked out from the
  // data.
  std::swap(*before, *writer);
  std::swap(before.index, writer.index);
}

void apply_ready(Store& store, json::Reader& reader) {
  Store read = read_ready(reader);
  take_ready(store, read, AsOf::now());
}

void apply_ready_supplemental(Store& store, json::Reader& reader, AsOf as_of) {
  if (const auto presences = part(reader, "merged_presences")) {
    if (auto of_guilds = part(*presences, "guilds"); of_guilds && of_guilds->next() == json::Kind::List)
      for (json::Items guild(*of_guilds); guild.next();)
        for_each(*of_guilds, [&](json::Reader& presence) { apply_guild_presence(store, presence, as_of); });
    for_each(part(*presences, "friends"), [&](json::Reader& presence) { apply_presence(store, presence, as_of); });
  }

  std::vector<Snowflake> guilds;
  if (auto list = part(reader, "guilds"); list && list->next() == json::Kind::List)
    for (json::Items item(*list); item.next();) {
      // A guild without an id is entered as 0 and keeps its place, as merged_members below goes by
      // position.
      const Snowflake guild = guilds.emplace_back(list->get<Snowflake>("id"));
      if (guild.value)
        for_each(part(*list, "voice_states"),
                 [&](json::Reader& state) { apply_voice_state(store, guild, state, as_of); });
    }
  apply_merged_members(store, part(reader, "merged_members"), guilds, as_of);
  for_each(part(reader, "lazy_private_channels"),
           [&](json::Reader& channel) { apply_channel_update(store, channel, as_of); });
}

}
