#pragma once

#include <optional>
#include <vector>

#include "base/json/value.h"
#include "demo/data/people.h"

namespace demo {

// A page of a channel's messages, newest first: what was said there, and before that small talk for a few hours.
std::vector<json::Value> build_channel_history(Snowflake channel, std::optional<Snowflake> before);

}
