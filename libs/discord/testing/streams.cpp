#include "discord/testing/streams.h"

#include <algorithm>

#include <fmt/format.h>

#include "discord/testing/voice_states.h"

namespace discord::testing {
namespace {

using json::object, json::Value;

struct Stream {
  Snowflake streamer, channel, server;
  std::vector<Snowflake> viewers = {};
  bool is_paused = false;
};
using Streams = std::map<std::string, Stream>;  // by key

Stream* find_stream(World& world, const std::string& key) {
  Streams& streams = world.state<Streams>();
  const auto found = streams.find(key);
  return found == streams.end() ? nullptr : &found->second;
}

Value stream_record(const std::string& key, const Stream& stream) {
  return object(
      {{"stream_key", key}, {"region", "local"}, {"viewer_ids", stream.viewers}, {"paused", stream.is_paused}});
}

void tell_changed(World& world, const std::string& key, const Stream& stream, Snowflake but = {}) {
  world.tell(stream.streamer, "STREAM_UPDATE", stream_record(key, stream));
  for (const Snowflake viewer : stream.viewers)
    if (viewer != but) world.tell(viewer, "STREAM_UPDATE", stream_record(key, stream));
}

void admit(World& world, const std::string& key, const Stream& stream, Snowflake person) {
  const Snowflake group{stream.server.value - 1};
  world.tell(person, "STREAM_CREATE",
             merged(stream_record(key, stream), object({{"rtc_server_id", stream.server}, {"rtc_channel_id", group}})));
  const auto pass = world.state<VoiceRooms>().admit(stream.server.value, group.value, person.value,
                                                    voice_state_of(world, person)->session);
  world.tell(person, "STREAM_SERVER_UPDATE",
             object({{"stream_key", key}, {"token", pass.token}, {"endpoint", pass.endpoint}}));
}

void dismiss(World& world, const std::string& key, const Stream& stream, Snowflake person, std::string_view reason) {
  refuse_stream(world, key, person, reason);
  world.state<VoiceRooms>().dismiss(stream.server.value, person.value);
}

}

std::string stream_key(World& world, Snowflake streamer) {
  const VoiceState& state = *voice_state_of(world, streamer);
  const std::string place = state.guild ? "guild:" + to_string(*state.guild) : "call";
  return fmt::format("{}:{}:{}", place, state.channel.value, streamer.value);
}

void start_stream(World& world, Snowflake streamer) {
  const std::string key = stream_key(world, streamer);
  if (find_stream(world, key)) return;
  const Stream& stream = world.state<Streams>()[key] = {streamer, voice_state_of(world, streamer)->channel, new_id()};
  admit(world, key, stream, streamer);
  change_voice_flags(world, streamer, object({{"self_stream", true}}));
}

void watch_stream(World& world, const std::string& key, Snowflake viewer) {
  Stream* const stream = find_stream(world, key);
  const VoiceState* const state = voice_state_of(world, viewer);
  if (!stream) return refuse_stream(world, key, viewer, "stream_not_found");
  if (!state || state->channel != stream->channel) return refuse_stream(world, key, viewer, "unauthorized");
  if (viewer == stream->streamer || std::ranges::count(stream->viewers, viewer)) return;
  stream->viewers.push_back(viewer);
  admit(world, key, *stream, viewer);
  tell_changed(world, key, *stream, viewer);
}

void set_stream_paused(World& world, const std::string& key, Snowflake streamer, bool is_paused) {
  Stream* const stream = find_stream(world, key);
  if (stream && stream->streamer == streamer && std::exchange(stream->is_paused, is_paused) != is_paused)
    tell_changed(world, key, *stream);
}

void leave_stream(World& world, std::string key, Snowflake person, std::string_view reason) {
  Stream* const stream = find_stream(world, key);
  if (!stream || (person != stream->streamer && !std::erase(stream->viewers, person))) return;
  dismiss(world, key, *stream, person, reason);
  if (person != stream->streamer) return tell_changed(world, key, *stream);

  for (const Snowflake viewer : stream->viewers) dismiss(world, key, *stream, viewer, "stream_ended");
  world.state<Streams>().erase(key);
  change_voice_flags(world, person, object({{"self_stream", false}}));
}

void end_streams_of(World& world, Snowflake person) {
  for (const auto& [key, stream] : Streams(world.state<Streams>()))
    leave_stream(world, key, person, "user_disconnected");
}

void refuse_stream(World& world, const std::string& key, Snowflake person, std::string_view reason) {
  world.tell(person, "STREAM_DELETE", object({{"stream_key", key}, {"reason", reason}}));
}

}
