#pragma once

#include <cstdint>
#include <optional>

#include "base/json/value.h"
#include "discord/model/snowflake.h"

namespace presence {

// Turns Spotify's answer about what is playing into an activity. None: it is paused, or isn't a track.
std::optional<json::Value> music_activity(const json::Value& playing, discord::model::Snowflake user, uint64_t now_ms);

// True: the same track is still playing. Its start is computed again from each answer and varies a little; only a jump
// counts as a change.
bool same_music_state(const std::optional<json::Value>& before, const std::optional<json::Value>& now);

}
