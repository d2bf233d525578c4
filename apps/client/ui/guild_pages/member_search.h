#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "app/pages.h"
#include "base/json/value.h"
#include "discord/model/user.h"
#include "discord/routes/members.h"

// What routes::search_members answers.
namespace ui::guild_pages {

struct FoundMember {
  discord::model::User user;
  std::string nick;
  std::vector<discord::model::Snowflake> roles;
  std::optional<int64_t> joined_ms;
  std::string invite_code;              // the one that they came by
  std::optional<uint64_t> join_source;  // by the service's numbers
};

std::vector<FoundMember> found_members(const json::Value& answer);  // without those that name no user

struct FoundMembers {
  std::vector<FoundMember> members;
  uint64_t total = 0;
  std::optional<double> retry_after{};  // seconds, while the service is still indexing
};

// Like app::load, without those who have left: the service still finds them for a while.
app::Loaded<FoundMembers> load_found_members(app::App&, discord::model::Snowflake guild,
                                             const discord::routes::MemberSearch&, uint64_t version);

}
