#pragma once

#include <functional>
#include <map>
#include <stdexcept>

#include <fmt/format.h>

#include "base/json/reader.h"
#include "store/apply_ready.h"
#include "store/channel_tree.h"
#include "store/channels.h"
#include "store/custom_status.h"
#include "store/guild_order.h"
#include "store/guilds.h"
#include "store/members.h"
#include "store/messages.h"
#include "store/names.h"
#include "store/notification_settings.h"
#include "store/permissions.h"
#include "store/presences.h"
#include "store/read_states.h"
#include "store/relationships.h"
#include "store/typing.h"
#include "store/users.h"
#include "store/voice_states.h"
#include "store/writer.h"

namespace store {

// A long day of random dispatches about only a few things, so that they often concern the same ones. Some of them name
// something in the wrong place: another server's channel, or a thread inside itself. check() throws what is wrong.
class Day {
 public:
  using Lot = std::function<uint32_t()>;  // decides what comes: a seeded engine, or a fuzzer's bytes

  explicit Day(Lot lot) : lot_(std::move(lot)) { connect(); }

  void dispatch() {
    const int guild_id = 10 + number(2);
    const std::string in_guild = fmt::format(R"("guild_id": "{}")", guild_id);
    const uint64_t place = channel_id(guild_id);
    const std::string in_message =
        fmt::format(R"("channel_id": "{}", "message_id": "{}", "user_id": "{}")", place, 1000 + number(60), person());
    switch (number(33)) {
    case 0:
      return apply(apply_guild_create, guild(guild_id));
    case 1:
      return number(4) ? void() : delete_guild({uint64_t(guild_id)});
    case 2:
      return apply(apply_guild_update,
                   fmt::format(R"({{"id": "{}", "name": "n{}", "owner_id": "{}"}})", guild_id, number(9), person()));
    case 3:
      return apply(apply_role_update, fmt::format(R"({{{}, "role": {}}})", in_guild, role(guild_id, number(5))));
    case 4:
      return apply(apply_role_delete, fmt::format(R"({{{}, "role_id": "{}"}})", in_guild, guild_id * 10 + number(5)));
    case 5:
      return apply(apply_member_update, member(person()), Snowflake{uint64_t(guild_id)});
    case 6:
    case 7:
      return apply(apply_channel_update, channel(guild_id, place));
    case 8:
      return remove_channel(store, {place}, AsOf::now());
    case 9:
      return apply(apply_channel_update, thread(guild_id));
    case 10:
      return remove_channel(store, {thread_id(guild_id)}, AsOf::now());
    case 11:
      return apply(apply_thread_list_sync,
                   fmt::format(R"({{{}, "channel_ids": [{}], "threads": [{}, {}], "members": []}})", in_guild,
                               number(2) ? fmt::format("\"{}\"", any_place(guild_id)) : "", thread(guild_id),
                               thread(guild_id)));
    case 12:
      return apply(apply_thread_members_update, fmt::format(R"({{"id": "{}", {}, "added_members": [{{"user_id": "{}"}}],
                          "removed_member_ids": ["{}"]}})",
                                                            thread_id(guild_id), in_guild, person(), person()));
    case 13:
    case 14:
    case 15:
      return create_message(place);
    case 16:
      return remove_message(store, {place}, {1000 + number(60)}, AsOf::now());
    case 17:
      return apply(apply_message_ack, fmt::format(R"({{"channel_id": "{}", "message_id": "{}", "mention_count": {}}})",
                                                  place, 1000 + number(60), number(3)));
    case 18:
      return apply_named("MESSAGE_REACTION_ADD", fmt::format(R"({{{}, "emoji": {{"name": "A"}}}})", in_message));
    case 19:
      return apply_named("MESSAGE_REACTION_REMOVE", fmt::format(R"({{{}, "emoji": {{"name": "A"}}}})", in_message));
    case 20:
      return apply(apply_presence,
                   fmt::format(R"({{"user": {}, "status": "online", "activities": [null]}})", user(person())));
    case 21:
      return apply(apply_relationship,
                   fmt::format(R"({{"id": "{}", "type": {}, "nickname": "f{}"}})", person(), number(5), number(3)));
    case 22:
      return apply(remove_relationship, fmt::format(R"({{"id": "{}"}})", person()));
    case 23:
      return apply(apply_voice_state, voice(place), std::optional<Snowflake>(Snowflake{uint64_t(guild_id)}));
    case 24:
      return apply(apply_passive_update,
                   fmt::format(R"({{{}, "updated_channels": [{{"id": "{}", "last_message_id": "{}"}}],
                          "updated_voice_states": [{}], "removed_voice_states": ["{}"]}})",
                               in_guild, place, 1000 + number(90), voice(place), person()));
    case 25:
      return apply(apply_guild_settings_update,
                   fmt::format(R"({{{}, "muted": {}, "hide_muted_channels": {}, "flags": {},
                          "channel_overrides": [{{"channel_id": "{}", "muted": true, "flags": 4096}}]}})",
                               in_guild, truth(), truth(), number(2) * 16384, place));
    case 26:
      return apply(apply_channel_update, conversation(70 + number(3)));
    case 27:
      return apply(apply_recipient_change,
                   fmt::format(R"({{"channel_id": "{}", "user": {}}})", 70 + number(3), user(person())),
                   std::string_view(number(2) ? "CHANNEL_RECIPIENT_ADD" : "CHANNEL_RECIPIENT_REMOVE"));
    case 28:
      return apply(apply_member_list_update, member_list(guild_id));
    case 29:
      return apply(apply_typing_start, fmt::format(R"({{"channel_id": "{}", "user_id": "{}"}})", place, person()));
    case 30:
      return set_guild_folders(store, {{.guild_ids = {{uint64_t(10 + number(3))}, {uint64_t(10 + number(3))}}}},
                               AsOf::now());
    case 31:
      return void(place_channels(store, {{{{place}, 1, Snowflake{any_place(guild_id)}}}}, AsOf::now()));
    case 32:
      return number(9) ? void() : connect();
    }
  }

  // Everything that a frame may ask the store, in one text.
  std::string answers() const {
    std::string text;
    const auto say = [&](auto... parts) { ((text += fmt::format("{} ", parts)), ...); };
    const auto say_ids = [&](std::span<const Snowflake> ids) {
      for (const Snowflake id : ids) say(id.value);
      text += "\n";
    };
    for (const Snowflake id : {Snowflake{10}, Snowflake{11}}) {
      for (const ChannelTreeEntry& entry : guild_channel_tree(store, id)) say(entry.name, int(entry.kind));
      say(guild_permissions(store, id).bits, guild_has_unread(store, id), guild_mention_count(store, id));
      say_ids(guild_voice_summary(store, id));
      for (int i = 0; i < 5; ++i) say(role_name(store, id, {id.value * 10 + uint64_t(i)}));
    }
    for (const auto& [id, channel] : std::map(store->channels.begin(), store->channels.end())) {
      const auto bits = my_channel_permissions(store, id);
      say(id.value, channel_name(store, id), bits ? bits->bits : 1, channel_unread(store, id),
          channel_mention_count(store, id));
      say_ids(threads_of(store, id));
    }
    for (uint64_t id = 1; id < 8; ++id) {
      const Channel* direct = direct_message_with(store, {id});
      say(direct ? direct->id.value : 0);
    }
    for (uint64_t emoji = 500; emoji < 504; ++emoji) say(find_emoji(store, {emoji}).guild.value);
    say(unread_mention_count(store), count_relationships(store, RelationshipType::Friend));
    say_ids(conversations(store));
    say_ids(message_requests(store));
    return text;
  }

  // As if nothing had been asked before.
  void forget_answers() {
    const Index& index = Writer::index_of(store);
    index.guilds.clear();
    index.channel_permissions.clear();
    index.joined_names.clear();
    index.private_lists.reset();
    index.direct_messages.reset();
    index.emojis.reset();
    index.mentions.reset();
    index.relationships.reset();
  }

  // Checks that every kept answer equals a new one, and that the lists agree with the tables.
  void check() {
    const std::string kept = answers();
    forget_answers();
    const std::string anew = answers();
    const size_t same = size_t(std::ranges::mismatch(kept, anew).in1 - kept.begin());
    expect(kept == anew, "a kept answer is stale: " + kept.substr(same, 60) + " instead of " + anew.substr(same, 60));

    size_t listed = 0, talking = 0, states = 0, belong = 0;
    for (const auto& [id, channel] : store->channels) {
      expect(!is_in_circle(channel), "parents make a circle");
      if (const auto list = list_of(channel)) {
        expect(std::ranges::count(*list, id) == 1, "a channel isn't in its list");
        ++belong;
      }
    }
    const Index& index = Writer::index_of(store);
    for (const auto& [guild, channels] : store->guild_channels) listed += channels.size();
    for (const auto& [parent, children] : index.threads) listed += children.size();
    expect(listed + index.private_channels.size() == belong, "a list names what doesn't belong there");
    for (const auto& [channel, users] : store->voice_channel_members) talking += users.size();
    for (const auto& [user, of_user] : store->voice_states) states += of_user.size();
    expect(talking == states, "a voice channel's people don't agree with their states");
    for (const auto& [channel, history] : index.histories)
      expect(std::ranges::is_sorted(history.messages, std::less_equal(), &Message::id), "messages out of order");
    for (const Snowflake guild : store->guild_order)
      expect(store->guilds.contains(guild) && std::ranges::count(store->guild_order, guild) == 1,
             "a wrong guild order");
  }

  Store store;

 private:
  void expect(bool holds, const std::string& fault) const {
    if (!holds) throw std::logic_error(fault + ", after " + last_);
  }

  std::optional<std::span<const Snowflake>> list_of(const Channel& channel) const {
    if (is_thread(channel.type))
      return channel.parent_id ? std::optional(threads_of(store, *channel.parent_id)) : std::nullopt;
    if (channel.guild_id) return store->guild_channels.at(*channel.guild_id);
    if (channel.type != ChannelType::Dm && channel.type != ChannelType::GroupDm) return {};
    return Writer::index_of(store).private_channels;
  }

  bool is_in_circle(const Channel& channel) const {
    size_t levels = 0;
    for (const Channel* place = &channel; place && place->parent_id; place = store::channel(store, *place->parent_id))
      if (++levels > store->channels.size()) return true;
    return false;
  }

  uint64_t number(uint32_t below) { return lot_() % below; }
  uint64_t person() { return 1 + number(7); }
  const char* truth() { return number(2) ? "true" : "false"; }
  int or_another(int guild) { return number(8) ? guild : 21 - guild; }
  uint64_t channel_id(int guild) { return uint64_t(or_another(guild)) * 100 + number(8); }
  uint64_t thread_id(int guild) { return uint64_t(or_another(guild)) * 500 + number(6); }
  uint64_t any_place(int guild) {
    return number(4) ? channel_id(guild) : number(4) ? thread_id(guild) : 70 + number(3);
  }

  void connect() {
    apply(apply_ready, fmt::format(R"({{"user": {}, "session_id": "s", "guilds": [{}, {}],
                                      "merged_members": [[{}], [{}]], "private_channels": [{}, {}]}})",
                                   user(1), guild(10), guild(or_another(11)), member(1), member(1), conversation(70),
                                   conversation(71)));
  }

  void delete_guild(Snowflake id) {
    apply_guild_delete(store, id, AsOf::now());
    for (const auto& [channel, known] : store->channels) expect(known.guild_id != id, "a channel outlives its server");
  }

  std::string user(uint64_t id) {
    return fmt::format(R"({{"id": "{}", "username": "u{}", "global_name": "g{}"}})", id, id, number(3));
  }
  std::string member(uint64_t id) {
    return fmt::format(R"({{"user": {}, "nick": "k{}", "roles": ["{}", "{}"]}})", user(id), number(3), 100 + number(5),
                       110 + number(5));
  }
  std::string role(int guild, uint64_t i) {
    return fmt::format(R"({{"id": "{}", "name": "r{}", "permissions": "{}", "position": {}}})",
                       i ? guild * 10 + int(i) : guild, number(9), number(2) * 1024 + 2048, i);
  }
  int channel_type(uint64_t id) {
    constexpr int OF_ID[] = {4, 2, 0, 0}, ANY[] = {0, 1, 2, 3, 4, 11, 13, 15};
    return number(16) ? OF_ID[id % 4] : ANY[number(8)];
  }
  std::string channel(int guild, uint64_t id) {
    return fmt::format(R"({{"id": "{}", "guild_id": "{}", "type": {}, "name": "c{}", "position": {}, "parent_id": "{}",
      "permission_overwrites": [{{"id": "{}", "type": 0, "allow": "0", "deny": "{}"}}]}})",
                       id, guild, channel_type(id), number(9), number(5),
                       number(8) ? uint64_t(guild) * 100 + 4 * number(2) : any_place(guild),
                       guild * 10 + int(number(5)), 1024 * number(2));
  }
  std::string thread(int guild) {
    return fmt::format(
        R"({{"id": "{}", "guild_id": "{}", "type": 11, "name": "t", "parent_id": "{}", "last_message_id": "{}" {}}})",
        thread_id(guild), guild, any_place(guild), 1000 + number(60), number(2) ? R"(, "member": {})" : "");
  }
  std::string guild(int id) {
    return fmt::format(
        R"({{"id": "{0}", "name": "g", "owner_id": "7", "roles": [{1}, {2}], "channels": [{3}, {4}], "threads": [{5}],
                           "emojis": [{{"id": "{6}"}}]}})",
        id, role(id, 0), role(id, 1), channel(id, channel_id(id)), channel(id, channel_id(id)), thread(id),
        500 + number(4));
  }
  std::string conversation(uint64_t id) {
    return fmt::format(
        R"({{"id": "{}", "type": {}, "recipients": [{}], "last_message_id": "{}", "is_message_request": {}}})", id,
        id == 71 ? 3 : 1, user(2 + number(5)), 1000 + number(60), truth());
  }
  std::string voice(uint64_t channel) {
    return fmt::format(R"({{"user_id": "{}", "channel_id": {}, "self_mute": true}})", person(),
                       number(3) ? fmt::format("\"{}\"", channel) : "null");
  }
  std::string member_list(int guild) {
    const std::string item = fmt::format(R"({{"member": {}}})", member(person()));
    const char* operations[] = {R"("op": "INSERT", "index": {0}, "item": {1})",
                                R"("op": "UPDATE", "index": {0}, "item": {1})", R"("op": "DELETE", "index": {0})",
                                R"("op": "SYNC", "range": [{0}, 9], "items": [{1}, {1}])",
                                R"("op": "INVALIDATE", "range": [{0}, 9])"};
    return fmt::format(R"({{"guild_id": "{}", "id": "everyone", "member_count": 5, "ops": [{{{}}}]}})", guild,
                       fmt::format(fmt::runtime(operations[number(5)]), number(9), item));
  }

  void create_message(uint64_t channel) {
    Message message{.id = {1000 + number(60)}, .channel_id = {channel}, .author = {.id = {person()}, .username = "u"}};
    if (number(9) == 0)
      touch_channel_messages(store, message.channel_id), apply_message_page(store, message.channel_id, {}, {});
    if (mentions_me(store, message)) add_mention(store, message.channel_id, message.id, AsOf::now());
    clear_typing(store, message.channel_id, message.author.id, AsOf::now());
    const Snowflake id = message.id;
    apply_message_create(store, std::move(message));
    set_last_message(store, {channel}, id, AsOf::now());
    if (number(4) == 0) mark_channel_read(store, {channel});
  }

  template <class Function> void apply(Function function, const std::string& text) {
    json::Reader reader(last_ = text);
    if constexpr (std::invocable<Function, Store&, json::Reader&>)
      function(store, reader);
    else
      function(store, reader, AsOf::now());
    expect(!reader.failed(), "left in the middle of " + text);
  }
  template <class Function, class Extra> void apply(Function function, const std::string& text, Extra extra) {
    json::Reader reader(last_ = text);
    function(store, extra, reader, AsOf::now());
    expect(!reader.failed(), "left in the middle of " + text);
  }
  void apply_named(std::string_view name, const std::string& text) {
    json::Reader reader(last_ = text);
    apply_reaction_event(store, name, reader, AsOf::now());
  }

  Lot lot_;
  std::string last_;  // dispatch
};

}
