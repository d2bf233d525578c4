#include <chrono>
#include <cstdio>
#include <fstream>
#include <random>

#include <doctest/doctest.h>
#include <fmt/format.h>

#include "base/json/reader.h"
#include "store/apply_ready.h"
#include "store/channel_tree.h"
#include "store/channels.h"
#include "store/guild_settings.h"
#include "store/guilds.h"
#include "store/members.h"
#include "store/messages.h"
#include "store/names.h"
#include "store/permissions.h"
#include "store/presences.h"
#include "store/read_states.h"
#include "store/typing.h"
#include "store/users.h"
#include "store/voice_states.h"

namespace store {
namespace {

constexpr int GUILDS = 200, CHANNELS = 50, ROLES = 40, EMOJIS = 50, USERS = 5000;
constexpr uint64_t FIRST_GUILD = 100'000'000'000'000'000, FIRST_CHANNEL = 200'000'000'000'000'000,
                   FIRST_USER = 300'000'000'000'000'000, FIRST_MESSAGE = 1'300'000'000'000'000'000,
                   STEP = 4'194'304'017;

using Steady = std::chrono::steady_clock;

double milliseconds_since(Steady::time_point start) {
  return std::chrono::duration<double, std::milli>(Steady::now() - start).count();
}

uint64_t channel_id(int guild, int channel) {
  return FIRST_CHANNEL + uint64_t(guild * CHANNELS + channel) * STEP;
}
uint64_t guild_id(int guild) {
  return FIRST_GUILD + uint64_t(guild) * STEP;
}
uint64_t user_id(int user) {
  return FIRST_USER + uint64_t(user) * STEP;
}

std::string user_text(int user) {
  return fmt::format(
      R"({{"username":"person_{0}","public_flags":0,"primary_guild":null,"id":"{1}","global_name":"Person Number {0}",)"
      R"("display_name_styles":null,"discriminator":"0","collectibles":null,"bot":false,"avatar_decoration_data":null,)"
      R"("avatar":"4f1c3a9d27b64e0f8a5d7c2b1e9f{0:04}","clan":null}})",
      user, user_id(user));
}

std::string channel_text(int guild, int channel) {
  const bool category = channel % 10 == 0;
  return fmt::format(
      R"({{"type":{0},"topic":"What we talk about here, number {1}","rate_limit_per_user":0,"position":{1},)"
      R"("permission_overwrites":[{{"type":0,"id":"{2}","deny":"{3}","allow":"0"}},)"
      R"({{"type":0,"id":"{4}","deny":"0","allow":"3072"}}],"parent_id":{5},"nsfw":false,"name":"channel-{1}",)"
      R"("last_pin_timestamp":"2025-02-03T04:05:06+00:00","last_message_id":"{6}","id":"{7}","flags":0,)"
      R"("icon_emoji":{{"name":"💬","id":null}},"theme_color":null}})",
      category           ? 4
      : channel % 7 == 6 ? 2
                         : 0,
      channel, guild_id(guild), channel % 5 == 3 ? 1024 : 0, guild_id(guild) + 3,
      category ? "null" : fmt::format("\"{}\"", channel_id(guild, channel / 10 * 10)),
      FIRST_MESSAGE + uint64_t(channel), channel_id(guild, channel));
}

template <class Text> std::string list(int count, Text text) {
  std::string all = "[";
  for (int i = 0; i < count; ++i) (all += i ? "," : "") += text(i);
  return all + "]";
}

std::string guild_text(int guild) {
  const uint64_t id = guild_id(guild);
  return fmt::format(
      R"({{"voice_states":[],"version":1700000000000,"threads":[],"stickers":[],"stage_instances":[],"roles":{},)"
      R"("properties":{{"name":"Server {}","icon":"0123456789abcdef0123456789abcdef","owner_id":"{}","id":"{}",)"
      R"("features":["COMMUNITY","NEWS","INVITE_SPLASH"],"premium_tier":2,"description":"A place"}},)"
      R"("member_count":{},"large":true,"joined_at":"2024-01-01T00:00:00.000000+00:00","id":"{}",)"
      R"("guild_scheduled_events":[],"emojis":{},"data_mode":"full","channels":{}}})",
      list(
          ROLES,
          [&](int role) {
            return fmt::format(
                R"({{"unicode_emoji":null,"tags":{{}},"position":{0},"permissions":"{1}","name":"{2}","mentionable":false,)"
                R"("managed":false,"id":"{3}","icon":null,"hoist":false,"flags":0,"colors":{{"tertiary_color":null,)"
                R"("secondary_color":null,"primary_color":{4}}},"color":{4}}})",
                role, role ? 0 : 68608, role ? fmt::format("Role {}", role) : "@everyone", id + uint64_t(role),
                role * 4711);
          }),
      guild, user_id(guild + 1), id, guild * 100, id,
      list(EMOJIS,
           [&](int emoji) {
             return fmt::format(R"({{"roles":[],"require_colons":true,"name":"emoji_{}","managed":false,"id":"{}",)"
                                R"("available":true,"animated":false}})",
                                emoji, id + 1000 + uint64_t(emoji));
           }),
      list(CHANNELS, [&](int channel) { return channel_text(guild, channel); }));
}

std::string ready_text() {
  return fmt::format(
      R"({{"v":9,"users":{},"user":{},"session_id":"abc","relationships":{},"read_state":{{"version":1,"partial":false,)"
      R"("entries":{}}},"private_channels":{},"merged_members":{},"guilds":{}}})",
      list(USERS, [](int user) { return user_text(user + 1); }), user_text(0),
      list(300,
           [](int i) {
             return fmt::format(
                 R"({{"user_ignored":false,"type":1,"since":"2024-01-01T00:00:00+00:00","nickname":null,"id":"{}"}})",
                 user_id(i + 1));
           }),
      list(
          GUILDS * CHANNELS / 2,
          [](int i) {
            return fmt::format(
                R"({{"mention_count":0,"last_viewed":3700,"last_pin_timestamp":"","last_message_id":"{}","id":"{}","flags":1}})",
                FIRST_MESSAGE + uint64_t(i % 90), channel_id(i / CHANNELS * 2, i % CHANNELS));
          }),
      list(
          200,
          [](int i) {
            return fmt::format(
                R"({{"type":1,"safety_warnings":[],"recipient_ids":["{}"],"last_message_id":"{}","id":"{}","flags":0}})",
                user_id(i + 1), FIRST_MESSAGE + uint64_t(i), FIRST_CHANNEL - 1 - uint64_t(i));
          }),
      list(GUILDS,
           [](int guild) {
             return fmt::format(R"([{{"user_id":"{}","roles":["{}"],"nick":null,"mute":false,"joined_at":)"
                                R"("2024-01-01T00:00:00.000000+00:00","flags":0,"deaf":false,"avatar":null}}])",
                                user_id(0), guild_id(guild) + 3);
           }),
      list(GUILDS, guild_text));
}

std::string message_text(int number) {
  const int guild = number % GUILDS;
  return fmt::format(
      R"({{"type":0,"tts":false,"timestamp":"2025-11-05T10:11:12.345000+00:00","pinned":false,"nonce":"{0}","mentions":[],)"
      R"("mention_roles":[],"mention_everyone":false,"member":{{"roles":["{1}"],"premium_since":null,"pending":false,)"
      R"("nick":null,"mute":false,"joined_at":"2024-01-01T00:00:00.000000+00:00","flags":0,"deaf":false,"avatar":null}},)"
      R"("id":"{0}","flags":0,"embeds":[],"edited_timestamp":null,"content":"Does anybody know when the next one is? {2}",)"
      R"("components":[],"channel_type":0,"channel_id":"{3}","author":{4},"attachments":[],"guild_id":"{5}"}})",
      FIRST_MESSAGE + 1000 + uint64_t(number), guild_id(guild) + 5, number, channel_id(guild, 1 + number % 7),
      user_text(1 + number % 3000), guild_id(guild));
}

size_t resident_bytes() {
  std::ifstream file("/proc/self/statm");
  size_t all = 0, resident = 0;
  file >> all >> resident;
  return resident * 4096;
}

// As the dispatch's handler does it.
void receive(Store& store, std::string_view text) {
  json::Reader reader(text);
  Message message;
  if (!read(reader, message)) return;
  if (message.guild_id && message.member) update_member(store, *message.guild_id, message.author.id, *message.member);
  mentions_me(store, message);
  should_notify(store, message);
  set_last_message(store, message.channel_id, message.id);
  clear_typing(store, message.channel_id, message.author.id);
  apply_message_create(store, std::move(message));
}

}

TEST_CASE("bench: store") {
  const std::string ready = ready_text();
  std::vector<double> times;
  std::vector<Store> stores(9);
  size_t resident = 0;
  for (Store& fresh : stores) {
    if (&fresh == &stores[4]) resident = resident_bytes();  // by now the allocator has no old pages left
    const auto start = Steady::now();
    json::Reader reader(ready);
    apply_ready(fresh, reader);
    times.push_back(milliseconds_since(start));
    REQUIRE(fresh->channels.size() == GUILDS * CHANNELS + 200);
  }
  std::printf("memory: %.1f MB for a READY of %.1f MB\n", double(resident_bytes() - resident) / 5e6,
              double(ready.size()) / 1e6);
  Store store = std::move(stores.back());
  std::ranges::sort(times);
  std::printf("READY: %.1f ms (fastest %.1f)\n", times[times.size() / 2], times[0]);

  constexpr int MESSAGES = 100'000;
  std::vector<std::string> messages;
  for (int i = 0; i < MESSAGES; ++i) messages.push_back(message_text(i));
  for (int guild = 0; guild < 40; ++guild) apply_message_page(store, {channel_id(guild, 1)}, {}, {});
  auto start = Steady::now();
  for (const std::string& message : messages) receive(store, message);
  std::printf("MESSAGE_CREATE: %.0f a second (%zu bytes each)\n", MESSAGES / milliseconds_since(start) * 1000,
              messages[0].size());

  const auto ask = [&](const char* question, auto answer) {
    constexpr int ROUNDS = 3;
    uint64_t sum = 0, asked = 0;
    double best = 1e9;
    for (int round = 0; round < ROUNDS; ++round) {
      const auto begun = Steady::now();
      asked = 0;
      for (int guild = 0; guild < GUILDS; ++guild)
        for (int channel = 0; channel < CHANNELS; ++channel, ++asked)
          sum += uint64_t(answer(Snowflake{guild_id(guild)}, Snowflake{channel_id(guild, channel)}));
      best = std::min(best, milliseconds_since(begun) * 1e6 / double(asked));
    }
    std::printf("%-24s %6.0f ns (%llu)\n", question, best, static_cast<unsigned long long>(sum));
  };
  ask("channel_unread", [&](Snowflake, Snowflake channel) { return channel_unread(store, channel); });
  ask("channel_muted", [&](Snowflake, Snowflake channel) { return channel_muted(store, channel); });
  ask("channel_mention_count", [&](Snowflake, Snowflake channel) { return channel_mention_count(store, channel); });
  ask("can_view_channel", [&](Snowflake, Snowflake channel) { return can_view_channel(store, channel); });
  ask("can_add_reactions", [&](Snowflake, Snowflake channel) { return can_add_reactions(store, channel); });
  ask("channel_name", [&](Snowflake, Snowflake channel) { return channel_name(store, channel).size(); });
  ask("guild_channel_tree", [&](Snowflake guild, Snowflake) { return guild_channel_tree(store, guild).size(); });
  ask("guild_has_unread", [&](Snowflake guild, Snowflake) { return guild_has_unread(store, guild); });
  ask("guild_mention_count", [&](Snowflake guild, Snowflake) { return guild_mention_count(store, guild); });
  ask("guild_voice_summary", [&](Snowflake guild, Snowflake) { return guild_voice_summary(store, guild).size(); });
  ask("conversations", [&](Snowflake, Snowflake) { return conversations(store).size(); });
  ask("unread_mention_count", [&](Snowflake, Snowflake) { return unread_mention_count(store); });
  int person = 0;
  const auto someone = [&] { return Snowflake{user_id(1 + person++ % USERS)}; };
  ask("user_status", [&](Snowflake, Snowflake) { return status_with_mobile(store, someone()).size(); });
  ask("name_in", [&](Snowflake guild, Snowflake channel) {
    return name_in(store, guild, channel, *user(store, someone())).size();
  });
  ask("member_color", [&](Snowflake guild, Snowflake) {
    const Snowflake roles[] = {{guild.value + 3}, {guild.value + 9}, {guild.value + 30}, {guild.value + 12}};
    return *member_color(store, guild, roles);
  });
  ask("find_emoji",
      [&](Snowflake guild, Snowflake) { return find_emoji(store, {guild.value + 1007}).emoji->animated; });
}

}
