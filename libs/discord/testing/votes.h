#pragma once

#include <cstdint>
#include <map>
#include <set>

#include "discord/model/snowflake.h"

namespace discord::testing {

// In World::state: who chose which answer of a poll, by message and answer.
struct Votes {
  std::map<model::Snowflake, std::map<uint64_t, std::set<model::Snowflake>>> voters;
};

}
