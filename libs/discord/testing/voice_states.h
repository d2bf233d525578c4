#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "discord/testing/world.h"

// The chat side of calls: who is in which voice channel, and who is rung. As in edits.h, these functions notify the
// clients and check no permission, so a test can put people into channels with them.
namespace discord::testing {

// The voice server to which clients are sent: World::state<VoiceRooms>(). Without one, nobody listens at the endpoint.
struct VoiceRooms {
  struct Pass {
    std::string token = "token", endpoint = "ws://127.0.0.1:1";
  };

  std::function<Pass(uint64_t server, uint64_t group, uint64_t user, std::string session)> admit = [](auto...) {
    return Pass{};
  };
  std::function<void(uint64_t server, uint64_t user)> dismiss = [](auto...) {};
};

struct VoiceState {
  Snowflake channel;
  std::optional<Snowflake> guild;
  std::string session;  // of the gateway
  json::Value flags;    // "self_mute", "self_deaf", "self_video", "self_stream", "suppress"
};

const VoiceState* voice_state_of(World&, Snowflake person);  // null: in no channel
std::vector<Snowflake> people_in_voice(World&, Snowflake channel);

// In the channel and session that the person has already, only the flags change.
void join_voice(World&, const Channel&, Snowflake person, std::string session = {}, const json::Value& flags = {});
void change_voice_flags(World&, Snowflake person, const json::Value& flags);  // also after a moderator's mute
void leave_voice(World&, Snowflake person);
void leave_voice_in(World&, const Guild&, Snowflake person);                        // unless they are elsewhere
void leave_voice_with_session(World&, Snowflake person, std::string_view session);  // unless they joined with another

// Rings people of a conversation in which a call runs, or stops it. People who have joined already aren't rung.
void set_ringing(World&, const Channel&, const std::vector<Snowflake>& people, bool is_ringing);

json::Value voice_state_records(World&, const Guild&);
std::vector<json::Value> call_records(World&, Snowflake viewer);  // the calls that run in their conversations

}
