#pragma once

#include <string>

#include "discord/testing/world.h"

// The chat side of Go Live. A stream is a room of its own on the voice server; streamer and viewers share a channel.
namespace discord::testing {

std::string stream_key(World&, Snowflake streamer);  // of somebody in a voice channel

void start_stream(World&, Snowflake streamer);
void watch_stream(World&, const std::string& key, Snowflake viewer);
void set_stream_paused(World&, const std::string& key, Snowflake streamer, bool is_paused);

// If the streamer leaves, the stream ends for all.
void leave_stream(World&, std::string key, Snowflake person, std::string_view reason = "user_requested");
void end_streams_of(World&, Snowflake person);  // their own stream, and their watching of others

void refuse_stream(World&, const std::string& key, Snowflake person, std::string_view reason);

}
