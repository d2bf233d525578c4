#pragma once

#include <cstdint>
#include <string>

// An account in 200 servers, for benchmarks: its READY has 10 MB.
namespace testing::big_account {

inline constexpr int GUILDS = 200, CHANNELS = 50, USERS = 5000;

uint64_t guild_id(int guild);
uint64_t channel_id(int guild, int channel);
uint64_t user_id(int user);

std::string ready_text();
std::string message_text(int number);  // a MESSAGE_CREATE in one of its channels

}
