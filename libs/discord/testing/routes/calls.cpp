#include "discord/gateway/protocol.h"
#include "discord/model/channel.h"
#include "discord/testing/hosts.h"
#include "discord/testing/routes.h"
#include "discord/testing/streams.h"
#include "discord/testing/voice_states.h"

namespace discord::testing {
namespace {

using json::Value;
using enum gateway::Op;

const Channel& conversation(const Call& call) {
  const Channel& channel = call.channel();
  if (channel.guild) refuse(400, "Cannot execute action on this channel type", 50024);
  return channel;
}

// The people in the body's "recipients" who are in the conversation. Without that list: `usual`.
std::vector<Snowflake> recipients(const Call& call, std::vector<Snowflake> usual) {
  const Value& named = call.body["recipients"];
  if (named.is_null()) return usual;
  std::vector<Snowflake> people = conversation(call).people;
  std::erase_if(people, [&](Snowflake person) { return !std::ranges::count(named.items(), person, id_of); });
  return people;
}

Answer is_ringable(Call& call) {
  conversation(call);
  return ok(json::object({{"ringable", true}}));
}

Answer ring(Call& call) {
  const Channel& channel = conversation(call);
  set_ringing(call.world, channel, recipients(call, channel.people), true);
  return done();
}

Answer stop_ringing(Call& call) {
  set_ringing(call.world, conversation(call), recipients(call, {call.me->id}), false);
  return done();
}

Answer stream_preview(Call& call) {
  return ok(json::object({{"url", fmt::format("{}/streams/{}.png", media_address(call.world), call.parts[0])}}));
}

// People on a stage are invited to speak or sent to the audience, or ask to speak.
Answer change_stage_seat(Call& call) {
  const Guild& guild = call.guild();
  const bool is_me = call.parts[1] == "@me";
  const Snowflake person = is_me ? call.me->id : call.person(1).id;
  const VoiceState* const state = voice_state_of(call.world, person);
  if (!state || state->guild != guild.id) refuse(404, "Unknown Voice State", 10065);
  const bool joins_speakers = call.body.has("suppress") && !call.body["suppress"].boolean();
  if (!is_me || joins_speakers)
    require(permissions_in(call.world, call.world.channels.at(state->channel), call.me->id).has(model::MUTE_MEMBERS));
  change_voice_flags(call.world, person, only(call.body, {"suppress", "request_to_speak_timestamp"}));
  return done();
}

bool may_join(World& world, const Channel& channel, Snowflake person) {
  const Permissions mine = permissions_in(world, channel, person);
  if (channel.guild && !is_voice(model::ChannelType(channel.record["type"].integer().value_or(0)))) return false;
  std::vector<Snowflake> others = people_in_voice(world, channel.id);
  const uint64_t limit = channel.record["user_limit"].integer().value_or(0);
  const bool has_room = std::erase(others, person) || limit == 0 || others.size() < limit;
  return mine.has(model::CONNECT) && (has_room || mine.has(model::MOVE_MEMBERS));
}

// A join that isn't allowed gets no answer at all. People who are in the channel already may always mute themselves.
void hear_voice_state(World& world, Snowflake person, std::string_view session, const Value& d) {
  if (d["channel_id"].is_null()) return leave_voice_with_session(world, person, session);
  const auto channel = world.channels.find(id_of(d["channel_id"]));
  if (channel == world.channels.end() || channel->second.guild.value_or(Snowflake{}) != id_of(d["guild_id"])) return;
  const VoiceState* const seat = voice_state_of(world, person);
  if ((seat && seat->channel == channel->first && seat->session == session) || may_join(world, channel->second, person))
    join_voice(world, channel->second, person, std::string(session), only(d, {"self_mute", "self_deaf", "self_video"}));
}

void hear_stream_create(World& world, Snowflake person, const Value& d) {
  const VoiceState* const state = voice_state_of(world, person);
  if (!state || state->channel != id_of(d["channel_id"])) return;
  if (permissions_in(world, world.channels.at(state->channel), person).has(model::STREAM))
    start_stream(world, person);
  else
    refuse_stream(world, stream_key(world, person), person, "unauthorized");
}

void hear(World& world, Person& person, std::string_view session, int op, const Value& d) {
  const std::string key(d["stream_key"].text());
  if (op == OP_VOICE_STATE) hear_voice_state(world, person.id, session, d);
  if (op == OP_STREAM_CREATE) hear_stream_create(world, person.id, d);
  if (op == OP_STREAM_DELETE) leave_stream(world, key, person.id);
  if (op == OP_STREAM_WATCH) watch_stream(world, key, person.id);
  if (op == OP_STREAM_SET_PAUSED) set_stream_paused(world, key, person.id, d["paused"].boolean());
}

// clang-format off
constexpr Route ROUTES[] = {
    {"GET", "/channels/:/call", is_ringable},
    {"POST", "/channels/:/call/ring", ring},
    {"POST", "/channels/:/call/stop-ringing", stop_ringing},
    {"GET", "/streams/:/preview", stream_preview},
    {"PATCH", "/guilds/:/voice-states/:", change_stage_seat},
};
// clang-format on

}

extern const Subject CALLS{.routes = ROUTES, .hear = hear};

}
