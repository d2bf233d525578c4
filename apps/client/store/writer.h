#pragma once

#include <array>
#include <functional>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "base/json/reader.h"
#include "store/as_of.h"
#include "store/channel_tree.h"
#include "store/date.h"
#include "store/guilds.h"
#include "store/history_state.h"
#include "store/members.h"
#include "store/scheduled_events.h"
#include "store/store.h"

// How the files of this folder write the tables, and what is kept beside them so that no row of a frame has to sort,
// join or sum. No other file includes this.
namespace store {

// Made when first asked for; any change to the guild's roles or channels or to my place in it drops it.
struct GuildIndex {
  std::vector<const Role*> roles;  // by id
  std::optional<Permissions> permissions;
  std::optional<std::vector<ChannelTreeEntry>> tree;
  std::optional<std::vector<Snowflake>> voice;
  std::optional<bool> unread;
  std::optional<uint32_t> mentions;
};

struct PrivateLists {
  std::vector<Snowflake> by_activity, conversations, requests;
};

// A channel's mention_count is the number that the service reported last, plus one for each mention that came live
// since.
struct Mentions {
  Snowflake told_to;  // the newest message when the service reported it
  std::vector<Snowflake> heard;
};

// Things that are reported in parts have a date for each part.
struct GuildDates {
  Date record, roles, emojis, stickers;
};
struct MemberDates {
  Date nick, roles, styles, timeout, joined, pending;
  int64_t left_ms = 0;  // 0: they haven't left
};
struct VoiceDates {
  Date mute, deaf;  // what a moderator imposes
};

struct Dates {
  uint32_t now = 0, all = 0;  // the latest event; the one in which the last READY came
  ById<GuildDates> guilds;
  ById<ById<MemberDates>> members;  // by guild, then user
  ById<ById<VoiceDates>> voice;     // the same, for people in a call there
  ById<Date> roles, channels, users;
  ById<Date> relationships;   // by user
  ById<Date> first_messages;  // of posts, by post
  ById<Date> messages;        // when a MESSAGE_UPDATE last changed the pin or embeds
  ById<Date> notifications;   // my settings, by guild
  // My reactions by message and emoji, and my votes.
  ById<std::map<std::string, Date>> marks;
  Date folders, favourites, status;
  ById<uint32_t> read_marks;   // when each was last written, by channel; none: as READY sent it
  ById<uint32_t> left_guilds;  // when I left them

  bool is_older(const Date&, AsOf news) const;

  // What my changes have written stays until they end. Dispatches that come meanwhile are kept, and those that concern
  // it are heard again then.
  struct Dispatch {
    AsOf as_of;
    std::function<void(AsOf)> hear;
    bool is_unheard = false;  // at least in part
  };
  std::map<uint32_t, uint32_t> changes;  // when each began, and when it was answered; 0: not yet
  std::vector<Dispatch> dispatches;
  uint32_t last_written = 0;  // when a change of mine last wrote something
  bool has_held_back = false;
  bool are_changes_aside = false;
  uint32_t shown_again = 0;  // the change of mine that is shown once more; 0: none

  bool is_changing(const Date& date) const {
    return !are_changes_aside && !changes.empty() && date.mine >= changes.begin()->first;
  }
  bool has_unanswered_change(const Date&) const;
  bool was_asked_before_change(AsOf) const;  // or may have been: the service's order is unknown
};

struct Index {
  // Made when first read, and dropped when something in them changes.
  mutable ById<GuildIndex> guilds;
  mutable ById<std::optional<Permissions>> channel_permissions;  // mine; none: unknown
  mutable std::optional<PrivateLists> private_lists;
  mutable std::optional<ById<Snowflake>> direct_messages;  // by the other user
  mutable std::optional<ById<KnownEmoji>> emojis;
  mutable ById<std::string> joined_names;  // of conversations without a name
  mutable std::optional<uint32_t> mentions;
  mutable std::optional<std::array<uint32_t, 5>> relationships;  // how many of each type

  // Kept up to date by every change.
  ById<std::vector<Snowflake>> threads;  // by parent, newest first
  std::vector<Snowflake> private_channels;
  std::vector<Snowflake> joined_guilds;                      // newest first
  ById<MemberCounts> member_counts;                          // of the guild's last list update
  ById<std::vector<Snowflake>> channels_with_notifications;  // by guild
  ById<std::vector<UpcomingEvent>> upcoming_events;          // by guild
  ById<HistoryState> histories;                              // by channel
  ById<Mentions> counted_mentions;                           // by channel
  ById<std::optional<Message>> first_messages;   // of posts, for their cards while no list has them; none: deleted
  std::unordered_set<Snowflake> doubtful_posts;  // their first message shows, but may be outdated
  Dates dates;
  uint32_t page_questions = 0;        // the number of the last request for messages
  Clock::time_point next_mute_end{};  // the earliest; 0: to be looked up
  // People whom I block or ignore according to the gateway, whatever I am changing now: the service counts mentions by
  // that.
  std::unordered_set<Snowflake> told_unheard;
  bool has_nitro_subscription = false;

  std::string unnamed = "Unnamed", someone = "Someone";
};

// A function of the store writes a field like this:
//   const Writer writer(store, as_of);
//   if (!writer.take_news(writer.index.dates.folders)) return;
//   writer->guild_folders = std::move(folders);
// False: the store knows something newer, or a change of mine to this field is still open. Either way the field stays.
// take_last_word takes the place of take_news where a thing is removed, or replaced as a whole.
struct Writer {
  Writer(Store& store, AsOf as_of) : index(*store.index_), store_(store), tables_(store.tables_), as_of_(as_of) {}

  static const Index& index_of(const Store& store) { return *store.index_; }

  Tables* operator->() const { return &tables_; }
  Tables& operator*() const { return tables_; }

  // Whether to write the field with this date. If a dispatch or a change of mine is to write it, the date notes that.
  bool take_news(Date&) const;

  // take_news for a thing that is removed or replaced as a whole. No change of mine holds back such a dispatch.
  bool take_last_word(Date&) const;
  AsOf as_of() const { return as_of_; }
  Store& store() const { return store_; }

  void guild_changed(Snowflake guild) const;  // its roles, channels, overwrites, or my place in it
  void reads_changed(const Channel&) const;   // whether it is unread, and its mentions
  void private_channels_changed() const;      // one came, went, was written in, pinned or accepted
  void names_changed() const;                 // of a user or friend
  void emojis_changed() const;                // or stickers

  Index& index;

 private:
  Store& store_;
  Tables& tables_;
  AsOf as_of_;
};

template <class Map> auto* look_up(Map& map, const typename Map::key_type& key) {
  const auto place = map.find(key);
  return place == map.end() ? nullptr : &place->second;
}

inline bool is_archived(const Channel& thread) {
  return thread.thread_metadata && thread.thread_metadata->archived;
}

GuildIndex& guild_index(const Store&, const Guild&);

// Steps that several files share. Those named put and erase don't mark what is kept sorted as outdated, since a guild
// brings hundreds of channels at once: the caller does so once. channel_changed() does it for a single channel.
Snowflake put_guild(Store&, json::Reader&, AsOf);  // 0: it has no id
bool put_channel(const Writer&, Channel&&);        // false: it belongs to another server
Snowflake put_thread(const Writer&, std::optional<Snowflake> guild, json::Reader&);
void put_scheduled_event(const Writer&, Snowflake guild, json::Reader&);
void meet_thread(const Writer&, const Message&);  // the thread that the message has started
void erase_channel(const Writer&, Snowflake);     // and its threads
void erase_channels_of(const Writer&, Snowflake guild);
void put_thread_notifications(const Writer&, Snowflake thread, json::Reader member);
void erase_channel_notifications(const Writer&, Snowflake guild);  // guild 0: those of conversations
void channel_changed(const Writer&, const Channel&);
void empty_voice_channel(const Writer&, Snowflake);
ReadState& read_mark(const Writer&, Snowflake channel);  // for writing
void forget_read_mark(const Writer&, Snowflake channel);
void tell_mentions(const Writer&, Snowflake channel, uint32_t count);  // the service's own number
void drop_mark_of_earlier_stay(const Writer&, const Channel&);         // the service forgets them when I leave a server
bool names_me(const Store&, const Message&);                           // even if I block its author
void forget_members(const Writer&, Snowflake guild);                   // all but mine; missing ones are requested again
void freeze(HistoryState&);                                            // live messages may be missing from now on
void freeze_without(const Writer&, Snowflake channel, Snowflake message);  // freezes the list if it lacks this message
void freeze_hidden_lists(const Writer&, Snowflake guild);  // the gateway says nothing about channels that I can't see
void leave_voice(const Writer&, std::optional<Snowflake> guild, Snowflake user);
void order_guilds(const Writer&);

UserPresence read_presence(const json::Reader&);
void put_presence(Store&, Snowflake user, UserPresence, AsOf);
// Doesn't replace a friend's presence: friends may hide their game in a guild, and are also reported by themselves.
void put_guild_presence(Store&, Snowflake user, UserPresence, AsOf);

// Recipients come as users or as ids. resolve_recipients() replaces the ids once their users are known.
void read_recipient_ids(const json::Reader& payload, Channel&);
void resolve_recipients(const Writer&, Channel&);

}
