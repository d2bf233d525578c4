#pragma once

#include <cstdint>
#include <set>
#include <string>
#include <vector>

#include "discord/model/account_id.h"

// Small lists. All accounts on this machine share them, except for the stickers.
namespace remembered_lists {

using discord::model::AccountId, discord::model::Snowflake;

std::vector<std::string> frequent_emoji();  // the last used first; some popular ones when there are none yet
void save_frequent_emoji(const std::vector<std::string>&);

std::vector<Snowflake> recent_stickers(const AccountId&);  // the last sent first
void save_recent_stickers(const AccountId&, const std::vector<Snowflake>&);

std::set<uint32_t> seen_badges();  // they aren't marked as new any more
void save_seen_badges(const std::set<uint32_t>&);

std::set<uint64_t> open_folders();  // of the server rail
void save_open_folders(const std::set<uint64_t>&);

}
