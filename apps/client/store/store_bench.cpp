/*
 * Measures how long the store takes to read a big READY, to receive messages and to answer common
 * questions, and how much memory it holds. The one case loads nine stores, keeps the last, sends
 * 100,000 messages through receive and then puts its questions to that same store, so they meet
 * one that has been in use. It prints its numbers and checks only the count of channels.
 */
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
#include "store/guilds.h"
#include "store/members.h"
#include "store/messages.h"
#include "store/names.h"
#include "store/notification_settings.h"
#include "store/permissions.h"
#include "store/presences.h"
#include "store/read_states.h"
#include "store/typing.h"
#include "store/users.h"
#include "store/voice_states.h"
#include "testing/big_account.h"

namespace store {
namespace {

using namespace testing::big_account;

using Steady = std::chrono::steady_clock;

double milliseconds_since(Steady::time_point start) {
  return std::chrono::duration<double, std::milli>(Steady::now() - start).count();
}

// For Linux: the second number in statm is the resident size in pages, taken here as 4096 bytes
// each. If the file can't be opened, the result is 0.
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
  if (message.guild_id && message.member)
    update_member(store, *message.guild_id, message.author.id, *message.member, AsOf::now());
  // Both answers are thrown away; the calls are here so that their cost is part of the
  // measurement.
  mentions_me(store, message);
  should_notify(store, message);
  clear_typing(store, message.channel_id, message.author.id, AsOf::now());
  // Copied out because the message is moved away before the last call needs them.
  const Snowflake channel = message.channel_id, id = message.id;
  apply_message_create(store, std::move(message));
  set_last_message(store, channel, id, AsOf::now());
}

}

TEST_CASE("bench: store") {
  const std::string ready = ready_text();
  std::vector<double> times;
  // The stores stay alive side by side, so the memory of one isn't used again for the next.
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
  // Five stores, those at 4 to 8, were filled since the mark, so dividing by 5e6 gives the
  // megabytes of one.
  std::printf("memory: %.1f MB for a READY of %.1f MB\n", double(resident_bytes() - resident) / 5e6,
              double(ready.size()) / 1e6);
  Store store = std::move(stores.back());
  std::ranges::sort(times);
  // With nine sorted times, index 4 is the median, which a single slow run hardly shifts.
  std::printf("READY: %.1f ms (fastest %.1f)\n", times[times.size() / 2], times[0]);

  constexpr int MESSAGES = 100'000;
  std::vector<std::string> messages;
  for (int i = 0; i < MESSAGES; ++i) messages.push_back(message_text(i));
  for (int guild = 0; guild < 40; ++guild) apply_message_page(store, {channel_id(guild, 1)}, {}, {});
  auto start = Steady::now();
  for (const std::string& message : messages) receive(store, message);
  // Messages per millisecond times 1000: 100,000 in 500 ms are 200,000 a second.
  std::printf("MESSAGE_CREATE: %.0f a second (%zu bytes each)\n", MESSAGES / milliseconds_since(start) * 1000,
              messages[0].size());

  // Puts one question for every channel of every guild and keeps the best of three rounds, so
  // values that the first round has to build up don't weigh on the result. The answers are summed
  // and printed, which keeps the compiler from dropping the calls.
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
      // Turns milliseconds into nanoseconds per question: 0.5 ms for 5000 questions are 100 ns.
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
  // Goes through the users from 1 to USERS and then starts over, so the questions don't keep
  // hitting the same person.
  const auto someone = [&] { return Snowflake{user_id(1 + person++ % USERS)}; };
  ask("user_status", [&](Snowflake, Snowflake) { return status_with_mobile(store, someone()).size(); });
  ask("name_in", [&](Snowflake guild, Snowflake channel) {
    return name_in(store, guild, channel, *user(store, someone())).size();
  });
  // The result is used without a check, so at least one of these four roles must have a colour in
  // the test account.
  ask("member_color", [&](Snowflake guild, Snowflake) {
    const Snowflake roles[] = {{guild.value + 3}, {guild.value + 9}, {guild.value + 30}, {guild.value + 12}};
    return *member_color(store, guild, roles);
  });
  ask("find_emoji",
      [&](Snowflake guild, Snowflake) { return find_emoji(store, {guild.value + 1007}).emoji->animated; });
}

}
