#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/json/value.h"
#include "discord/model/user.h"

// The service's search among a server's members: what to ask it, and what it answers.
namespace ui::guild_pages {

struct FoundMember {
  discord::model::User user;
  std::string nick;
  std::vector<discord::model::Snowflake> roles;
  std::optional<int64_t> joined_ms;
  std::string invite_code;              // the one that they came by
  std::optional<uint64_t> join_source;  // by the service's numbers
};

struct MemberQuery {
  std::string_view text;  // a name, or a user's id
  uint32_t sort = 1;      // 1 the newest members first, 2 the oldest; higher ones can't go on behind a row
  uint32_t limit = 0;
  const FoundMember* last_shown = nullptr;  // the answer goes on behind it
};

json::Value member_search_body(const MemberQuery&);
std::vector<FoundMember> found_members(const json::Value& answer);  // without those that name no user

}
