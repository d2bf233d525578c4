#include <doctest/doctest.h>

#include "base/json/reader.h"
#include "store/apply_ready.h"
#include "store/channels.h"
#include "store/custom_status.h"
#include "store/guilds.h"
#include "store/members.h"
#include "store/messages.h"
#include "store/names.h"
#include "store/presences.h"
#include "store/read_states.h"
#include "store/relationships.h"
#include "store/typing.h"
#include "store/users.h"
#include "store/voice_states.h"

namespace store {
namespace {

constexpr Snowflake GUILD{10}, TALK{20}, STAFF{21}, VOICE{22}, GROUP{31}, ANA{2}, BEN{3};

Store signed_in() {
  Store store;
  json::Reader ready(R"({"user": {"id": "1", "username": "me"}, "merged_members": [[{"user_id": "1", "roles": []}]],
    "guilds": [{"id": "10", "member_count": 500, "emojis": [{"id": "500", "name": "wave", "animated": true}], "roles": [
      {"id": "10", "name": "@everyone", "permissions": "3072", "position": 0},
      {"id": "11", "name": "Mods", "permissions": "0", "position": 3, "color": 16711680, "icon": "i"},
      {"id": "12", "name": "Crew", "permissions": "0", "position": 3, "color": 65280},
      {"id": "13", "name": "Plain", "permissions": "0", "position": 9, "unicode_emoji": "🐙"}],
      "channels": [{"id": "20", "type": 0, "name": "talk"}, {"id": "22", "type": 2, "name": "Voice"},
        {"id": "21", "type": 0, "name": "staff", "permission_overwrites": [
          {"id": "10", "type": 0, "allow": "0", "deny": "1024"}, {"id": "11", "type": 0, "allow": "1024", "deny": "0"}]}]}],
    "private_channels": [{"id": "30", "type": 1, "recipients": [{"id": "2", "username": "ana", "global_name": "Ana"}]},
      {"id": "31", "type": 3, "recipients": [{"id": "2", "username": "ana", "global_name": "Ana"}, {"id": "3", "username": "ben"}]},
      {"id": "32", "type": 3, "recipients": []}],
    "relationships": [{"id": "2", "type": 1, "nickname": "Annie", "user": {"id": "2", "username": "ana"}}]})");
  apply_ready(store, ready);
  return store;
}

template <class Function> void apply(Store& store, Function function, std::string_view text) {
  json::Reader reader(text);
  function(store, reader, AsOf::now());
  CHECK_FALSE(reader.failed());
}

}

TEST_CASE("people are called as the place calls them") {
  Store store = signed_in();
  apply(
      store, [](Store& s, json::Reader& r, AsOf as_of) { apply_member_update(s, GUILD, r, as_of); },
      R"({"user": {"id": "2", "username": "ana"}, "nick": "Chief", "roles": ["13", "11", "12"], "premium_since": null})");
  const User& ana = *user(store, ANA);
  CHECK(name_in(store, GUILD, TALK, ana) == "Chief");
  CHECK(name_in(store, {}, Snowflake{30}, ana) == "Annie");
  CHECK(name_in(store, {}, {}, ana) == "Annie");
  CHECK(user_display_name(store, ANA) == "Ana");
  CHECK(channel_name(store, GROUP) == "Annie, ben");
  CHECK(channel_name(store, {32}) == "Unnamed");
  CHECK(channel_name(store, {404}) == "unknown");

  set_words(store, "Namenlos", "Jemand");
  update_user(store, {.id = BEN, .username = "ben", .global_name = "Big Ben"}, AsOf::now());
  set_friend_nickname(store, ANA, "", AsOf::now());
  CHECK(channel_name(store, GROUP) == "Ana, Big Ben");
  CHECK(channel_name(store, {32}) == "Namenlos");
  update_user(store, {.id = BEN}, AsOf::now());  // presences send no more than this
  CHECK(user_display_name(store, BEN) == "Big Ben");

  apply(
      store,
      [](Store& s, json::Reader& r, AsOf as_of) { apply_recipient_change(s, "CHANNEL_RECIPIENT_REMOVE", r, as_of); },
      R"({"channel_id": "31", "user": {"id": "2"}})");
  CHECK(channel_name(store, GROUP) == "Big Ben");
}

TEST_CASE("messages show their authors' newest names, whoever tells of them last") {
  Store store = signed_in();
  const auto by_ben = [](uint64_t id, const char* name) {
    return Message{.id = {id},
                   .channel_id = TALK,
                   .guild_id = GUILD,
                   .author = {.id = BEN, .username = "ben", .global_name = name, .avatar = name}};
  };
  const auto shown = [&](uint64_t id) { return author(store, *message(store, TALK, {id})).global_name; };
  Message hook = by_ben(900, "Hook");
  hook.webhook_id = BEN;
  show_cached_messages(store, TALK, {hook, by_ben(901, "Old Ben")});
  CHECK(shown(901) == "");  // READY is newer

  const PageQuestion early = ask_for_newest(store, TALK);
  update_user(store, {.id = BEN, .username = "ben", .global_name = "Big Ben"}, AsOf::now());
  CHECK(shown(901) == "Big Ben");
  apply_message_page(store, TALK, early, {hook, by_ben(901, "Old Ben"), by_ben(902, "Old Ben")});
  CHECK(shown(902) == "Big Ben");
  CHECK(shown(900) == "Hook");  // a webhook's name is the message's own

  apply_message_create(store, by_ben(903, "Bakery Ben"));  // in a large server only messages report a new name
  CHECK(shown(901) == "Bakery Ben");
  CHECK(user(store, BEN)->avatar == "Bakery Ben");
  const PageQuestion later = ask_for_older(store, TALK);
  apply_message_page(store, TALK, later, {by_ben(800, "Baker")});
  CHECK(shown(903) == "Baker");
}

TEST_CASE("a member's colour and icon are those of the highest role that has one") {
  Store store = signed_in();
  const Snowflake all[] = {{13}, {12}, {11}}, plain[] = {{13}, {404}};
  CHECK(coloured_role(store, GUILD, all)->name == "Crew");  // the later of two at the same position
  CHECK(member_color(store, GUILD, all) == 0x00FF00);
  CHECK_FALSE(member_color(store, GUILD, plain));
  CHECK(icon_role(store, GUILD, all)->name == "Plain");
  set_color_saturation(store, 0);
  CHECK(member_color(store, GUILD, all) == 0x969696);
  CHECK(role_name(store, GUILD, {404}).empty());
}

TEST_CASE("a member list is filled range by range, and channels that the same people see share it") {
  Store store = signed_in();
  CHECK(member_list_id(store, TALK) == std::pair(GUILD, std::string("everyone")));
  CHECK(member_list_id(store, STAFF)->second == "3462558076");
  CHECK_FALSE(member_list_id(store, GROUP));
  CHECK(member_counts(store, GUILD).members == 500);

  apply(store, apply_member_list_update, R"({"guild_id": "10", "id": "everyone", "member_count": 512, "online_count": 3,
    "groups": [{"id": "11", "count": 1}, {"id": "online", "count": 2}], "ops": [{"op": "SYNC", "range": [0, 99], "items": [
      {"group": {"id": "11", "count": 1}},
      {"member": {"user": {"id": "2", "username": "ana"}, "roles": ["11"], "nick": null, "mute": false, "deaf": false,
        "joined_at": "2020-01-01T00:00:00+00:00", "premium_since": null, "communication_disabled_until": "2100-01-01T00:00:00+00:00",
        "presence": {"user": {"id": "2"}, "status": "idle", "client_status": {"web": "idle"}, "activities": []}}},
      {"group": {"id": "online", "count": 2}},
      {"member": {"user": {"id": "3", "username": "ben"}, "roles": [], "presence": {"status": "online"}}}]}]})");
  const MemberList* list = member_list(store, TALK);
  REQUIRE(list);
  CHECK(list->items.size() == 4);
  CHECK(std::get<ListedMember>(list->items[1]).presence.status == "idle");
  CHECK(list->groups.at("online") == 2);
  CHECK(member_counts(store, GUILD).online == 3);
  CHECK(user_status(store, ANA) == "idle");
  CHECK(is_timed_out(store, GUILD, ANA));

  apply(store, apply_member_list_update,
        R"({"guild_id": "10", "id": "everyone", "member_count": 511, "online_count": 2, "ops": [
    {"op": "DELETE", "index": 1}, {"op": "INSERT", "index": 6, "item": {"member": {"user": {"id": "4", "username": "cleo"}}}},
    {"op": "INVALIDATE", "range": [0, 1]}, {"op": "UPDATE", "index": 4294967295, "item": {"group": {"id": "x"}}},
    {"op": "SYNC", "range": [5, 4000000000], "items": []}]})");
  CHECK(list->items.size() == 7);
  CHECK(std::holds_alternative<std::monostate>(list->items[0]));
  CHECK(std::get<ListedMember>(list->items[2]).user.username == "ben");
  CHECK(std::get<ListedMember>(list->items[6]).user.username == "cleo");

  keep_member_lists(store, {});
  apply(store, apply_member_list_update, R"({"guild_id": "10", "id": "everyone", "member_count": 511, "ops": [
    {"op": "INSERT", "index": 3, "item": {"member": {"user": {"id": "5", "username": "dan"}}}}]})");
  CHECK_FALSE(member_list(store, TALK));  // a part of a list isn't kept
  CHECK(member_counts(store, GUILD).members == 511);
  CHECK(member_counts(store, GUILD).online == 0);
}

TEST_CASE("members are asked for once, and only where a message lacks them") {
  Store store = signed_in();
  Message known{.id = {1}, .author = {.id = {5}, .username = "e"}, .member = PartialMember{}};
  Message bot{.id = {2}, .author = {.id = {6}, .username = "f", .bot = true}};
  Message unknown{.id = {3}, .author = {.id = {8}}}, other{.id = {4}, .author = {.id = {7}}};
  unknown.mentions = {{.id = {9}}, bot.author};
  known.referenced_message = std::make_shared<Message>(Message{.author = {.id = {10}}});
  const std::vector messages{known, bot, unknown, other, unknown};
  const std::vector<Snowflake> missing = missing_members_in(store, GUILD, messages);
  CHECK(missing == std::vector<Snowflake>{{7}, {8}, {9}, {10}});
  note_members_requested(store, GUILD, missing);
  CHECK(missing_members_in(store, GUILD, messages).empty());
}

TEST_CASE("people whom an application's card mentions are asked for") {
  Store store = signed_in();
  Message log{.id = {2}, .author = {.id = {6}, .username = "f", .bot = true}};
  log.embeds = {{.type = "rich", .description = "<@7> was warned by <@!8>, see <#9> <@&10> <@x>"}};
  log.embeds[0].fields = {{.value = "1. <@11>"}};
  log.components = {{.type = 17, .components = {{.type = 10, .content = "<@12>"}}}};
  CHECK(missing_members_in(store, GUILD, std::vector{log}) == std::vector<Snowflake>{{7}, {8}, {11}, {12}});
}

TEST_CASE("voice states: one place in each guild, with everybody in the order they came") {
  Store store = signed_in();
  const auto state = [&](std::string_view text) {
    apply(store, [](Store& s, json::Reader& r, AsOf as_of) { apply_voice_state(s, {}, r, as_of); }, text);
  };
  state(R"({"guild_id": "10", "channel_id": "22", "user_id": "3", "self_stream": true, "mute": true, "session_id": "x",
            "member": {"user": {"id": "3", "username": "ben"}, "roles": ["12"], "nick": "Benny"}})");
  state(R"({"guild_id": "10", "channel_id": "22", "user_id": "2", "suppress": true})");
  state(R"({"guild_id": null, "channel_id": "31", "user_id": "3"})");
  CHECK(std::ranges::equal(voice_members(store, VOICE), std::vector{BEN, ANA}));
  CHECK(member(store, GUILD, BEN)->nick == "Benny");
  CHECK(is_streaming(store, BEN));
  const VoiceFlags flags = voice_state_flags(store, VOICE, BEN);
  CHECK((flags.muted && flags.server_muted && flags.server_imposed && flags.streaming && !flags.deafened));
  const VoiceFlags listener = voice_state_flags(store, VOICE, ANA);
  CHECK((listener.muted && listener.may_only_listen && !listener.server_muted));
  CHECK(voice_channel_of(store, GUILD, BEN) == VOICE);
  CHECK(voice_users_to_fetch(store, GUILD) == std::vector{ANA});

  state(R"({"guild_id": "10", "channel_id": "20", "user_id": "2"})");
  CHECK(std::ranges::equal(voice_members(store, VOICE), std::vector{BEN}));
  apply(store, apply_passive_update, R"({"guild_id": "10", "removed_voice_states": ["3"], "updated_voice_states": [],
        "updated_channels": [{"id": "20", "last_message_id": "900", "last_pin_timestamp": null}], "updated_members": []})");
  CHECK(voice_members(store, VOICE).empty());
  CHECK(voice_members(store, GROUP).size() == 1);
  CHECK(channel(store, TALK)->last_message_id == Snowflake{900});
}

TEST_CASE("typists are shown for ten seconds or until they write") {
  Store store = signed_in();
  const auto now = Clock::now();
  apply(store, apply_typing_start, R"({"channel_id": "20", "guild_id": "10", "user_id": "9", "timestamp": 1,
        "member": {"user": {"id": "9", "username": "zoe"}, "nick": null}})");
  apply(store, apply_typing_start, R"({"channel_id": "31", "user_id": "2", "timestamp": 1})");
  apply(store, apply_typing_start, R"({"channel_id": "31", "user_id": "8", "timestamp": 1})");
  apply(store, apply_typing_start, R"({"channel_id": "31", "user_id": "1", "timestamp": 1})");
  CHECK(typists(store, TALK)[0]->name == "zoe");
  apply(store, apply_typing_start, R"({"channel_id": "20", "guild_id": "10", "user_id": "9", "timestamp": 2,
        "member": {"user": {"id": "9", "username": "zoe"}, "nick": "Zoe K"}})");
  CHECK(typists(store, TALK)[0]->name == "Zoe K");
  REQUIRE(typists(store, GROUP).size() == 2);
  CHECK(typists(store, GROUP)[0]->name == "Annie");
  CHECK(typists(store, GROUP)[1]->name == "Someone");
  set_relationship_type(store, ANA, RelationshipType::Blocked, AsOf::now());
  CHECK(typists(store, GROUP).size() == 1);
  set_relationship_type(store, ANA, RelationshipType::None, AsOf::now());
  CHECK(anyone_typing(store));
  CHECK_FALSE(anyone_typing(store, now + std::chrono::seconds(12)));
  clear_typing(store, GROUP, ANA, AsOf::now());
  CHECK(typists(store, GROUP).size() == 1);
  json::Reader gone(R"({"channel_id": "31", "user": {"id": "8", "username": "hal"}})");
  apply_recipient_change(store, "CHANNEL_RECIPIENT_REMOVE", gone, AsOf::now());
  CHECK(typists(store, GROUP).empty());
}

TEST_CASE("presences: one activity that can't be read costs only itself") {
  Store store = signed_in();
  apply(store, apply_presence,
        R"({"guild_id": "10", "user": {"id": "2"}, "status": "online", "client_status": {"mobile": "online",
        "vr": "online"}, "activities": [{"type": 0, "name": null}, 7, [2, "Radio"], {"type": 4, "name": "Custom Status", "state": "hi",
        "emoji": {"name": "wave", "id": "500", "animated": true}}], "processed_at_timestamp": 1})");
  CHECK(activities(store, ANA).size() == 2);
  CHECK(status_with_mobile(store, ANA) == "mobile");
  CHECK(custom_status(store, ANA)->emoji.animated);
  CHECK(user(store, ANA)->username == "ana");
  apply(store, apply_presence, R"({"user": {"id": "2"}, "activities": []})");
  CHECK(activities(store, ANA).empty());
  CHECK(status_with_mobile(store, ANA) == "mobile");  // the presence didn't mention it

  CHECK(user_status(store, {1}) == "online");
  set_own_status(store, "invisible", CustomStatus{.text = "away", .emoji_id = Snowflake{500}, .emoji_name = "wave"},
                 AsOf::now());
  CHECK(user_status(store, {1}) == "offline");
  CHECK(custom_status(store, {1})->emoji.animated);
  apply(
      store, apply_sessions_replace,
      R"([{"session_id": "a", "activities": [{"name": "Chess"}]}, {"session_id": "b", "activities": [{"name": "Go"}]}])");
  CHECK(activities(store, {1}).size() == 2);
}

TEST_CASE("a friend's game shows though they hide it in a server, and a member's as their server tells") {
  Store store = signed_in();
  for (const char* user : {"2", "3"}) {
    const auto presence = [&](std::string_view of, std::string_view games) {
      apply(store, apply_presence,
            fmt::format(R"({{{}"user": {{"id": "{}"}}, "status": "online", "activities": [{}]}})", of, user, games));
    };
    presence("", R"({"type": 0, "name": "Chess"})");
    presence(R"("guild_id": "10", )", "");
  }
  CHECK(activities(store, ANA).size() == 1);
  CHECK(activities(store, BEN).empty());
}

TEST_CASE("a new session starts with nothing but this machine's words and colours") {
  Store store = signed_in();
  set_words(store, "Namenlos", "Jemand");
  set_color_saturation(store, 0.5f);
  store = Store();
  CHECK(store->channels.empty());
  CHECK_FALSE(store->me);
  CHECK(store->color_saturation == 0.5f);
  CHECK(channel_display_name(store, {}) == "Namenlos");
}

}
