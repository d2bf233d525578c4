#include <doctest/doctest.h>

#include "base/json/reader.h"
#include "discord/model/type_numbers.h"
#include "store/apply_ready.h"
#include "store/channel_tree.h"
#include "store/channels.h"
#include "store/guilds.h"
#include "store/names.h"
#include "store/notification_settings.h"
#include "store/read_states.h"
#include "text/format/local_time.h"

namespace store {
namespace {

constexpr Snowflake GUILD{10};

Store busy_guild() {
  Store store;
  json::Reader ready(R"({"user": {"id": "1", "username": "me"}, "guilds": [{"id": "10", "owner_id": "1", "channels": [
    {"id": "20", "type": 4, "name": "Second", "position": 5}, {"id": "21", "type": 4, "name": "First", "position": 1},
    {"id": "22", "type": 4, "name": "Empty", "position": 0}, {"id": "30", "type": 2, "name": "voice", "position": 0},
    {"id": "31", "type": 0, "name": "late", "position": 9}, {"id": "32", "type": 5, "name": "news", "position": 9},
    {"id": "33", "type": 15, "name": "forum", "position": 3, "parent_id": "21"},
    {"id": "34", "type": 0, "name": "hidden", "position": 3, "parent_id": "21", "flags": 131072},
    {"id": "35", "type": 13, "name": "stage", "position": 1, "parent_id": "20"},
    {"id": "36", "type": 0, "name": "chat", "position": 8, "parent_id": "20"}],
    "threads": [
    {"id": "40", "type": 11, "name": "old", "parent_id": "33", "last_message_id": "41", "member": {}},
    {"id": "50", "type": 11, "name": "new", "parent_id": "33", "member": {}},
    {"id": "51", "type": 11, "name": "not mine", "parent_id": "33"},
    {"id": "52", "type": 11, "name": "done", "parent_id": "33", "thread_metadata": {"archived": true}, "member": {}}]}]})");
  apply_ready(store, ready);
  return store;
}

std::string tree(const Store& store) {
  std::string text;
  for (const ChannelTreeEntry& entry : guild_channel_tree(store, GUILD)) {
    if (!text.empty()) text += ' ';
    if (entry.kind == ChannelTreeEntry::Category) text += '#';
    if (entry.kind == ChannelTreeEntry::Thread) text += '|';
    text += entry.name;
  }
  return text;
}

}

TEST_CASE("the channel list stands in the order of the sidebar and follows every change") {
  Store store = busy_guild();
  CHECK(tree(store) == "late news voice #First forum |new |old #Second chat stage");
  CHECK(first_text_channel(store, GUILD) == Snowflake{31});

  set_last_message(store, {40}, {99}, AsOf::now());
  json::Reader joined(R"({"id": "51", "user_id": "1", "flags": 10, "muted": true, "mute_config": null})");
  apply_thread_member_update(store, joined, AsOf::now());
  CHECK(channel_muted(store, {51}));
  CHECK(notification_level(store, {51}) == discord::model::notification_level::NOTHING);
  CHECK(tree(store) == "late news voice #First forum |old |not mine |new #Second chat stage");
  const auto before =
      place_channels(store, std::vector<ChannelPlace>{{{31}, 0, Snowflake{20}}, {{404}, 0, {}}}, AsOf::now());
  CHECK(tree(store) == "news voice #First forum |old |not mine |new #Second late chat stage");
  place_channels(store, before, AsOf::now());
  remove_channel(store, {50}, AsOf::now());
  remove_channel(store, {21}, AsOf::now());
  CHECK(tree(store) == "forum |old |not mine late news voice #Second chat stage");
  CHECK_FALSE(channel(store, {50}));

  json::Reader gone(R"({"guild_id": "10", "channel_ids": ["33"], "threads": [{"id": "51", "type": 11, "name": "kept",
                        "parent_id": "33"}], "members": [{"id": "51", "user_id": "1"}]})");
  apply_thread_list_sync(store, gone, AsOf::now());
  CHECK(tree(store) == "forum |kept late news voice #Second chat stage");
  CHECK(channel(store, {52}));  // archived threads aren't in the list
}

TEST_CASE("a thread that its user has left stays so, though what was told before is heard again") {
  Store store = busy_guild();
  json::Reader muted(R"({"id": "50", "user_id": "1", "muted": true})");
  apply_thread_member_update(store, muted, AsOf::now());
  const uint32_t change = begin_change(store);
  const std::array places{ChannelPlace{.channel = {50}, .position = 1, .parent = {{33}}}};
  place_channels(store, places, AsOf::mine());
  hear(store, [&](AsOf as_of) {
    json::Reader update(R"({"id": "50", "type": 11, "name": "newer", "parent_id": "33", "member": {}})");
    apply_channel_update(store, update, as_of);
  });
  json::Reader left(R"({"id": "50", "removed_member_ids": ["1"]})");
  apply_thread_members_update(store, left, AsOf::now());
  end_change(store, change);
  CHECK(channel_name(store, {50}) == "newer");
  CHECK_FALSE(store->joined_threads.contains({50}));
  CHECK_FALSE(channel_muted(store, {50}));
}

TEST_CASE("the user's own choices hide channels") {
  Store store = busy_guild();
  change_channel_notifications(store, GUILD, {20}, {.muted = true}, AsOf::now());
  change_channel_notifications(store, GUILD, {31}, {.muted = true}, AsOf::now());
  CHECK(tree(store).starts_with("late"));
  change_guild_notifications(store, GUILD, {.hide_muted_channels = true}, AsOf::now());
  CHECK(tree(store) == "news voice #First forum |new |old");
  CHECK(channel_muted(store, {36}));
  add_mention(store, {36}, {37}, AsOf::now());
  CHECK(tree(store) == "news voice #First forum |new |old #Second chat");
  set_last_message(store, {36}, {99}, AsOf::now());
  mark_channel_read(store, {36});
  CHECK(tree(store) == "news voice #First forum |new |old");

  json::Reader settings(R"({"guild_id": "10", "flags": 16384, "message_notifications": 7, "mobile_push": null,
    "channel_overrides": {"32": {"flags": 4096, "message_notifications": 2}, "21": {"flags": 4096, "collapsed": true}}})");
  apply_guild_settings_update(store, settings, AsOf::now());
  CHECK(tree(store) == "news #First forum |new |old");
  CHECK_FALSE(channel_muted(store, {36}));
  CHECK(guild_notifications(store, GUILD).mobile_push);
  CHECK(notification_level(store, {32}) == 2);
  CHECK(notification_level(store, {31}) == 0);
  CHECK(channel_notifications(store, {21}).collapsed);
}

TEST_CASE("what was muted for a time is listed again when that is over") {
  Store store = busy_guild();
  const Clock::time_point later = Clock::now() + std::chrono::hours(1);
  const std::string until = format::timestamp_of(format::now_ms() + 600'000);
  change_guild_notifications(store, GUILD, {.hide_muted_channels = true}, AsOf::now());
  change_channel_notifications(store, GUILD, {31}, {.muted = true, .muted_until = until}, AsOf::now());
  change_channel_notifications(store, GUILD, {32}, {.muted = true}, AsOf::now());
  end_mutes(store);
  CHECK(tree(store).starts_with("voice"));
  end_mutes(store, later);
  CHECK(tree(store).starts_with("late voice"));
  CHECK_FALSE(channel_notifications(store, {31}).muted);
}

TEST_CASE("channels one can mention: threads last, each by its place") {
  Store store = busy_guild();
  std::string names;
  for (const Snowflake id : mentionable_channels(store, GUILD))
    (names += names.empty() ? "" : " ") += channel_name(store, id);
  CHECK(names == "late news forum hidden chat old new not mine done");
}

TEST_CASE("a channel that turns into another kind leaves its old list") {
  Store store = busy_guild();
  for (const char* text :
       {R"({"id": "70", "type": 1})", R"({"id": "70", "type": 0, "guild_id": "10", "name": "moved"})",
        R"({"id": "70", "type": 11, "guild_id": "10", "parent_id": "33", "name": "moved"})"}) {
    json::Reader update(text);
    apply_channel_update(store, update, AsOf::now());
  }
  CHECK(conversations(store).empty());
  CHECK_FALSE(tree(store).contains("moved"));
  CHECK(threads_of(store, {33}).front() == Snowflake{70});
  remove_channel(store, {70}, AsOf::now());
  CHECK(threads_of(store, {33}).front() == Snowflake{52});
}

TEST_CASE("a guild that comes back has what the service says, and keeps what I read") {
  Store store = busy_guild();
  set_last_read(store, {31}, {5});
  json::Reader back(
      R"({"id": "10", "name": "Hive", "owner_id": "1", "channels": [{"id": "31", "type": 0, "name": "late"}]})");
  apply_guild_create(store, back, AsOf::now());
  CHECK(tree(store) == "late");
  CHECK_FALSE(channel(store, {33}));
  CHECK(store->read_states.contains({31}));
  json::Reader other(R"(["11", "New"])");  // a record may come as the list of its fields
  apply_guild_create(store, other, AsOf::now());
  CHECK(store->guild_order == std::vector<Snowflake>{{11}, {10}});
  apply_guild_delete(store, GUILD, AsOf::now());
  CHECK(store->channels.empty());
  CHECK(store->read_states.empty());
  CHECK(store->guild_order == std::vector<Snowflake>{{11}});
}

// READY leaves out archived threads, so the store can't know that this one goes with its server.
TEST_CASE("who comes back to a server has read what was written in its threads meanwhile") {
  Store store;
  json::Reader ready(R"({"user": {"id": "1", "username": "me"}, "guilds": [{"id": "10"}],
    "read_state": [{"id": "40", "last_message_id": "41", "mention_count": 0}]})");
  apply_ready(store, ready);
  apply_guild_delete(store, GUILD, AsOf::now());
  json::Reader back(R"({"id": "10", "owner_id": "1", "joined_at": "2020-01-01T00:00:00+00:00",
    "members": [{"user": {"id": "1", "username": "me"}}], "channels": [{"id": "31", "type": 0, "name": "talk"}],
    "threads": [{"id": "40", "type": 11, "parent_id": "31", "last_message_id": "42", "member": {}}]})");
  apply_guild_create(store, back, AsOf::now());
  CHECK_FALSE(channel_unread(store, {40}));
  set_last_read(store, {40}, {41});
  CHECK(channel_unread(store, {40}));
}

}
