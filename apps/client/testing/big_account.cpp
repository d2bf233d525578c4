#include "testing/big_account.h"

#include <fmt/format.h>

namespace testing::big_account {
namespace {

constexpr int ROLES = 40, EMOJIS = 50;
constexpr uint64_t FIRST_GUILD = 100'000'000'000'000'000, FIRST_CHANNEL = 200'000'000'000'000'000,
                   FIRST_USER = 300'000'000'000'000'000, FIRST_MESSAGE = 1'300'000'000'000'000'000,
                   STEP = 4'194'304'017;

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

}
