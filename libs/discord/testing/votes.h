#pragma once

#include <cstdint>
#include <map>
#include <set>

#include "discord/testing/world.h"

namespace discord::testing {

// In World::state: who chose which answer of a poll, by message and answer.
struct Votes {
  std::map<model::Snowflake, std::map<uint64_t, std::set<model::Snowflake>>> voters;
};

// As the service tells it when several do so within a moment.
void react_together(World&, Channel&, Snowflake message, const json::Value& emoji,
                    const std::vector<Snowflake>& people);

}
