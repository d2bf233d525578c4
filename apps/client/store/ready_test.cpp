/*
 * Feeds READY texts to the store and checks what its queries answer afterwards. signed_in gives a
 * new store one full READY and then its supplement, which names people only by id and so builds on
 * the users that READY brought. Three of the five cases go on from that store, the other two start
 * with an empty one and vary the date or the order of what arrives. The texts also hold broken
 * entries and unknown types, which must cost no more than themselves.
 */
#include <doctest/doctest.h>

#include "base/json/reader.h"
#include "store/apply_ready.h"
#include "store/channel_tree.h"
#include "store/channels.h"
#include "store/custom_status.h"
#include "store/guild_order.h"
#include "store/guilds.h"
#include "store/members.h"
#include "store/names.h"
#include "store/notification_settings.h"
#include "store/permissions.h"
#include "store/presences.h"
#include "store/read_states.h"
#include "store/relationships.h"
#include "store/users.h"
#include "store/voice_states.h"

namespace store {
namespace {

// As the service sends it to user accounts: each person once in "users", and only their ids elsewhere.
constexpr std::string_view READY = R"({
  "v": 9, "session_id": "5f0c", "session_type": "normal", "auth": {"authenticator_types": [2]},
  "merged_members": [
    [{"user_id": "1", "roles": ["102"], "nick": "Boss", "joined_at": "2024-01-01T00:00:00.000000+00:00"}],
    [],
    [{"user_id": "1", "roles": [], "joined_at": "2024-06-01T12:00:00+02:00"}]
  ],
  "guilds": [
    {"id": "100", "data_mode": "full", "joined_at": "2024-01-01T00:00:00.000000+00:00", "member_count": 3, "large": false,
     "properties": {"id": "100", "name": "Lounge", "icon": null, "owner_id": "2", "features": ["COMMUNITY", "BRAND_NEW"],
                    "premium_tier": 2, "profile": {"tag": "LNG", "badge": "b1"}},
     "roles": [{"id": "100", "name": "@everyone", "permissions": "68608", "position": 0, "color": 0, "flags": 0},
               {"id": "102", "name": "Mods", "permissions": "8192", "position": 2, "color": 3447003, "hoist": true,
                "colors": {"primary_color": 3447003}, "tags": {"premium_subscriber": null}},
               {"id": "broken"}],
     "emojis": [{"id": "500", "name": "wave", "animated": true, "available": true, "roles": []}],
     "stickers": [{"id": "600", "name": "hi", "tags": "wave", "format_type": 3, "type": 2}],
     "channels": [
       {"id": "110", "type": 4, "name": "Text", "position": 0, "permission_overwrites": []},
       {"id": "111", "type": 0, "name": "general", "position": 1, "parent_id": "110", "last_message_id": "1300000000000000000",
        "permission_overwrites": [], "theme_color": null, "icon_emoji": {"id": null, "name": "💬"}},
       {"id": "112", "type": 0, "name": "staff", "position": 2, "parent_id": "110", "permission_overwrites":
         [{"id": "100", "type": 0, "allow": "0", "deny": "1024"}, {"id": "102", "type": 0, "allow": "1024", "deny": "0"}]},
       {"id": "113", "type": 2, "name": "Voice", "position": 0, "parent_id": "110", "bitrate": 64000, "user_limit": 0},
       {"id": "114", "type": 0, "name": "owner only", "parent_id": "110", "permission_overwrites":
         [{"id": "100", "type": "role", "allow": "0", "deny": "1024"}]},
       {"id": "115", "type": 99, "name": "from the future", "shape": {"round": [true]}}],
     "threads": [{"id": "120", "type": 11, "name": "plans", "parent_id": "111", "owner_id": "2", "last_message_id": "121",
                  "thread_metadata": {"archived": false, "locked": false, "auto_archive_duration": 4320},
                  "member": {"id": "120", "user_id": "1", "flags": 1}}],
     "voice_states": [], "stage_instances": [], "guild_scheduled_events": []},
    "no guild at all",
    {"id": "200", "unavailable": true}
  ],
  "users": [
    {"id": "2", "username": "ana", "global_name": "Ana", "discriminator": "0", "avatar": "a_77", "public_flags": 64},
    {"id": "3", "username": "ben", "global_name": null, "discriminator": "0", "avatar": null, "bot": false},
    {"id": "4", "username": "cleo", "global_name": "Cléo", "primary_guild": {"identity_guild_id": "100",
     "identity_enabled": true, "tag": "LNG", "badge": "b1"}}
  ],
  "private_channels": [
    {"id": "300", "type": 1, "recipient_ids": ["2"], "last_message_id": "1300000000000000001", "flags": 0},
    {"id": "301", "type": 3, "recipient_ids": ["4", "3", "9"], "last_message_id": "1300000000000000005", "name": null},
    {"id": "302", "type": 1, "recipient_ids": ["3"], "is_message_request": true, "last_message_id": "5"},
    {"id": "303", "type": 1, "recipients": null}
  ],
  "relationships": [
    {"id": "2", "type": 1, "nickname": "Annie", "since": "2023-02-02T00:00:00+00:00"},
    {"id": "3", "type": 3, "nickname": null, "stranger_request": true},
    {"id": "4", "type": 250, "nickname": null}
  ],
  "read_state": {"version": 12, "partial": false, "entries": [
    {"id": "111", "last_message_id": "1200000000000000000", "mention_count": 2, "flags": 1, "last_pin_timestamp": ""},
    {"id": "300", "last_message_id": "1300000000000000001", "mention_count": 0},
    {"id": "1", "read_state_type": 2, "last_acked_id": "0", "badge_count": 7, "mention_count": 9}]},
  "user_guild_settings": {"version": 3, "partial": false, "entries": [
    {"guild_id": "100", "muted": false, "message_notifications": 1, "flags": 0, "suppress_everyone": true, "version": 1,
     "channel_overrides": [{"channel_id": "113", "muted": true, "collapsed": false, "message_notifications": 3,
                            "mute_config": {"selected_time_window": 900, "end_time": "2020-01-01T00:00:00+00:00"}}]},
    {"guild_id": null, "channel_overrides": [{"channel_id": "300", "flags": 2048}]}]},
  "user_settings": {"guild_folders": [{"id": 7, "name": "Work", "color": 255, "guild_ids": ["100", "999"]}]},
  "sessions": [{"session_id": "all", "status": "online", "activities": [{"type": 0, "name": "Chess"}, 5]},
               {"session_id": "5f0c", "status": "online", "activities": [{"type": 2, "name": "Radio"}]}],
  "user": {"id": "1", "username": "me", "global_name": "Me", "premium_type": 2, "email": "x@y.z", "mfa_enabled": true}
})";

// The three entries of each guild list here match READY's three guild entries by position, and the
// one that is no guild at all still takes its place with an empty list. Through the first entry
// person 4 gets a status and role 102 in guild 100.
constexpr std::string_view SUPPLEMENTAL = R"({
  "merged_presences": {
    "guilds": [[{"user_id": "4", "status": "dnd", "client_status": {"desktop": "dnd"}, "activities": []}], [], []],
    "friends": [{"user_id": "2", "status": "online", "client_status": {"mobile": "online"}, "activities": [
      {"type": 4, "name": "Custom Status", "state": "resting", "emoji": {"name": "wave", "id": "500", "animated": true}}]}]},
  "merged_members": [[{"user_id": "4", "roles": ["102"], "nick": null}], [], []],
  "guilds": [{"id": "100", "voice_states": [{"user_id": "4", "channel_id": "113", "self_mute": true, "deaf": false,
              "session_id": "x", "suppress": false, "request_to_speak_timestamp": null}]}, {"unavailable": true}, {"id": "200"}],
  "lazy_private_channels": [{"id": "304", "type": 1, "recipient_ids": ["4"], "last_message_id": "1300000000000000009"}],
  "disclose": ["pomelo"]
})";

Store signed_in() {
  Store store;
  // The supplement has to be applied second: it speaks of persons 2 and 4 and of channel 113,
  // which READY introduces.
  json::Reader ready = json::lenient(READY), supplemental = json::lenient(SUPPLEMENTAL);  // like every dispatch
  apply_ready(store, ready);
  apply_ready_supplemental(store, supplemental, AsOf::now());
  // The broken role and the string among the guilds are skipped one by one and must not leave the
  // whole reader failed.
  CHECK_FALSE(ready.failed());
  return store;
}

// Puts the tree into one line, so that a single comparison covers the order, the nesting and what
// is hidden. Category Text, channel general and its thread plans give "[Text general.plans".
std::string tree_text(const Store& store, Snowflake guild) {
  std::string text;
  for (const ChannelTreeEntry& entry : guild_channel_tree(store, guild))
    (text += entry.kind == ChannelTreeEntry::Category ? "["
             : entry.kind == ChannelTreeEntry::Thread ? "."
                                                      : " ") += entry.name;
  return text;
}

}

TEST_CASE("a server that READY names as unavailable stays as it was") {
  Store store = signed_in();
  // This READY brings neither channels nor members, so whatever the next checks find was kept from
  // the first one.
  json::Reader outage =
      json::lenient(R"({"guilds": [{"id": "100", "unavailable": true}], "user": {"id": "1", "username": "me"}})");
  apply_ready(store, outage);
  CHECK(guild(store, {100})->name == "Lounge");
  // Channel staff is denied to everyone and allowed to role 102, so it shows only if my own roles
  // in the guild were kept as well.
  CHECK(tree_text(store, {100}) == "[Text general.plans staff Voice");
  // The full text after the outage has to clear the mark, and must not list the kept channels a
  // second time.
  json::Reader again = json::lenient(READY);
  apply_ready(store, again);
  CHECK_FALSE(guild(store, {100})->unavailable);
  CHECK(tree_text(store, {100}) == "[Text general.plans staff Voice");
}

TEST_CASE("READY and its supplement fill every table") {
  const Store store = signed_in();

  CHECK(store->gateway_session_id == "5f0c");
  CHECK(store->me->premium_type == 2);
  // The string among the three entries is skipped, while the unavailable guild counts.
  CHECK(store->guilds.size() == 2);
  const Guild& lounge = *guild(store, {100});
  CHECK(lounge.name == "Lounge");
  CHECK(lounge.roles.size() == 2);  // only the broken one is left out
  // Channels live in a table of their own, so the guild's list is empty once they have moved
  // there.
  CHECK(lounge.channels.empty());
  CHECK(lounge.profile->tag == "LNG");
  CHECK(guild(store, {200})->unavailable);
  // "owner only" is missing because everyone is denied 1024 there and no role of mine allows it,
  // and the channel of type 99 is missing too. Voice comes last although its position 0 is below
  // the 1 and 2 of the text channels.
  CHECK(tree_text(store, {100}) == "[Text general.plans staff Voice");
  CHECK(first_text_channel(store, Snowflake{100}) == Snowflake{111});
  CHECK(store->guild_order == std::vector<Snowflake>{{200}, {100}});

  CHECK(find_emoji(store, {500}).guild == Snowflake{100});
  // The sticker's own JSON names no guild, so the id must come from the guild around it.
  CHECK(guild(store, Snowflake{100})->stickers.at(0).guild_id == Snowflake{100});
  CHECK(member(store, Snowflake{100}, {1})->nick == "Boss");
  // 12:00 at +02:00 is 10:00 UTC, so the offset has to be taken off before the time becomes an id.
  CHECK(member(store, Snowflake{200}, {1})->joined == snowflake_at(1'717'236'000'000));
  // Everyone's 68608 is 65536 + 2048 + 1024 and lacks this bit, so it can only come from the 8192
  // of role 102.
  CHECK(my_guild_permissions(store, {100})->has(MANAGE_MESSAGES));

  // 300 leads although its last message, ending in 001, is older than those of 304 and 301, ending
  // in 009 and 005, which follow newest first. 303 has no last message and ends the list, and 302
  // is a request and listed apart.
  CHECK(std::ranges::equal(conversations(store), std::vector<Snowflake>{{300}, {304}, {301}, {303}}));
  CHECK(std::ranges::equal(message_requests(store), std::vector<Snowflake>{{302}}));
  CHECK(channel_name(store, {300}) == "Annie");
  // Names follow the order of recipient_ids: 4 has a global name, 3 has none and falls back to the
  // username, and 9 is unknown and left out.
  CHECK(channel_name(store, {301}) == "Cléo, ben");
  CHECK(direct_message_with(store, {4})->id == Snowflake{304});

  CHECK(relationship_type(store, {2}) == RelationshipType::Friend);
  // Person 3 is the one counted; the unknown type 250 of person 4 must not spoil the counts.
  CHECK(count_relationships(store, RelationshipType::Incoming) == 1);
  // The channel's last message, 1300000000000000000, is newer than the 1200000000000000000 in its
  // read state. For 300 both ids are the same, so nothing is unread there.
  CHECK(channel_unread(store, {111}));
  CHECK_FALSE(channel_unread(store, {300}));
  CHECK(guild_mention_count(store, {100}) == 2);
  CHECK(unread_mention_count(store) == 2);  // the state of another kind isn't a channel's
  // This channel has no override, so the guild's message_notifications applies.
  CHECK(notification_level(store, {111}) == 1);
  CHECK_FALSE(channel_muted(store, {113}));  // its end has passed

  CHECK(user_status(store, {4}) == "dnd");
  // The plain status is online; it becomes mobile because client_status names no other device.
  CHECK(status_with_mobile(store, {2}) == "mobile");
  CHECK(custom_status(store, {2})->text == "resting");
  // The sessions bring Chess and Radio, which aren't added up, and the 5 beside Chess is no
  // activity.
  CHECK(activities(store, {1}).size() == 1);
  CHECK(voice_members(store, {113})[0] == Snowflake{4});
  // The voice state has only self_mute, which is enough for this flag.
  CHECK(voice_state_flags(store, {113}, {4}).muted);
  CHECK(std::ranges::equal(guild_voice_summary(store, {100}), std::vector<Snowflake>{{113}}));
}

TEST_CASE("mentions of last time don't count until the service has told how many are left") {
  Store store;
  // The order of the rounds matters, as both go into the same store: first as something kept from
  // last time, then as news. The second has to replace what the first left behind.
  for (const bool is_kept : {true, false}) {
    json::Reader ready = json::lenient(READY);
    // Reading and taking are separate steps, so the date is chosen only when the finished store is
    // handed over.
    Store read = read_ready(ready);
    take_ready(store, read, is_kept ? AsOf::before_everything() : AsOf::now());
    CHECK(unread_mention_count(store) == (is_kept ? 0 : 2));
    // Unread follows from comparing two message ids, so unlike the mentions it shows in both
    // rounds.
    CHECK(channel_unread(store, {111}));
  }
}

TEST_CASE("READY as other servers send it: in any order, and with the user among the recipients") {
  Store store;
  // The user comes last here, so who "1" is only becomes known after the members and recipients
  // that mention that id have been read.
  json::Reader ready(R"({
    "guilds": [{"id": "10"}, {"id": "11"}, {"id": "12"}],
    "merged_members": [[{"user_id": "1", "joined_at": "2024-01-01T00:00:00+00:00"}],
                       [{"user_id": "1", "joined_at": "2025-01-01T00:00:00+00:00"}],
                       [{"user_id": "1", "joined_at": "2023-01-01T00:00:00+00:00"}]],
    "private_channels": [{"id": "300", "type": 1, "recipients": [{"id": "1", "username": "me"}, {"id": "2", "username": "ana"}]},
                         {"id": "301", "type": 1, "recipients": [{"id": "1", "username": "me"}]}],
    "user": {"id": "1", "username": "me"}})");
  apply_ready(store, ready);
  // Joined in 2025, 2024 and 2023, so newest first again, whatever the order in the text.
  CHECK(store->guild_order == std::vector<Snowflake>{{11}, {10}, {12}});
  CHECK(channel_name(store, {300}) == "ana");
  CHECK(direct_message_with(store, {2})->id == Snowflake{300});
  CHECK(channel_name(store, {301}) == "me");  // a conversation with myself
}

TEST_CASE("a second READY forgets the first but for settings and open messages") {
  Store store = signed_in();
  // The positions run against the order of this list, so finding 300 at the front below shows that
  // favourites are sorted by position.
  set_favourites(store, true, {{.channel = {111}, .position = 2}, {.channel = {300}, .position = 1}}, AsOf::now());
  set_own_status(store, "idle", CustomStatus{.text = "away"}, AsOf::now());
  // Guild 100 has no channels here and isn't marked as unavailable, so unlike in an outage its old
  // channels must go.
  json::Reader ready(R"({"user": {"id": "1", "username": "me"}, "guilds": [{"id": "100", "name": "Lounge"}]})");
  apply_ready(store, ready);

  CHECK(store->guilds.size() == 1);
  CHECK(store->channels.empty());
  CHECK(store->relationships.empty());
  CHECK(store->voice_channel_members.empty());
  // The second text names no session, and the old id must not linger.
  CHECK(store->gateway_session_id.empty());
  CHECK(unread_mention_count(store) == 0);
  CHECK(conversations(store).empty());
  CHECK(store->favourites[0].channel == Snowflake{300});
  // Folders come from the first READY's user_settings; the second has none, which must not be
  // taken for an empty list.
  CHECK(store->guild_folders[0].name == "Work");
  CHECK(custom_status(store, {1})->text == "away");
}

}
