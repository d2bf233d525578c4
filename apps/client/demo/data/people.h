#pragma once

#include <chrono>
#include <optional>
#include <span>
#include <string_view>

#include "base/json/value.h"
#include "discord/model/snowflake.h"
#include "text/format/local_time.h"

// The people of the demo's small world, and its clock.
namespace demo {

using namespace discord::model;

inline constexpr Snowflake ME{1000}, PEBBLE{1001}, QUILL{1002}, BRISTLE{1003}, BOT{1004}, SERVICE{1005};
inline constexpr Snowflake LOUNGE{10}, CORNER{20};

json::Value build_user(Snowflake);  // anybody else is "Someone"
json::Value build_presence(Snowflake);

// The members who have a role in the demo's servers, with that role.
struct MemberRole {
  Snowflake member;
  std::string_view name;
  Snowflake in_lounge, in_corner;
  uint32_t color;
  int32_t position;
  std::string_view emoji;
  Snowflake id_in(Snowflake guild) const { return guild == LOUNGE ? in_lounge : in_corner; }
};
std::span<const MemberRole> member_roles();
json::Value member_role_ids(Snowflake user, Snowflake guild);

std::optional<Snowflake> guild_of(Snowflake channel);

using format::now_ms;
Snowflake snowflake_ago(std::chrono::milliseconds);

}
