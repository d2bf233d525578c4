#pragma once

#include <optional>
#include <vector>

#include "base/json/value.h"
#include "demo/data/people.h"

namespace demo {

// A page of a channel's messages, newest first: the channel's own conversation, and before that a few hours of small
// talk.
std::vector<json::Value> build_channel_history(Snowflake channel, std::optional<Snowflake> before);

}
