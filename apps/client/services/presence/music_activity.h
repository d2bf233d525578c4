#pragma once

#include <cstdint>
#include <optional>

#include "base/json/value.h"
#include "discord/model/snowflake.h"

namespace presence {

// Makes an activity of Spotify's answer about what is playing. None: it is paused, or no track.
std::optional<json::Value> music_activity(const json::Value& playing, discord::model::Snowflake user, uint64_t now_ms);

// The start of a track is computed anew from each answer and wavers a little; only a jump is news.
bool same_music_state(const std::optional<json::Value>& before, const std::optional<json::Value>& now);

}
