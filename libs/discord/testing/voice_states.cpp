#include "discord/testing/voice_states.h"

#include <algorithm>
#include <set>

#include "discord/model/channel.h"
#include "discord/model/message_type.h"
#include "discord/testing/edits.h"
#include "discord/testing/permissions.h"
#include "discord/testing/records.h"
#include "discord/testing/streams.h"

namespace discord::testing {
namespace {

using json::object, json::Value;

struct Seats {
  std::map<Snowflake, VoiceState> by_person;
  std::map<Snowflake, std::set<Snowflake>> ringing;  // by conversation; an entry is a call that runs
};

uint64_t server_of(const VoiceState& state) {
  return state.guild.value_or(state.channel).value;
}

// True: the person may not speak, or is in a stage's audience. This is decided when they join, and rights that change
// later don't affect it.
bool joins_as_listener(const World& world, const Channel& channel, Snowflake person) {
  if (!channel.guild) return false;
  const Permissions mine = permissions_in(world, channel, person);
  const bool is_stage = model::ChannelType(channel.record["type"].integer().value_or(0)) == model::ChannelType::Stage;
  return !mine.has(model::SPEAK) || (is_stage && !mine.has(model::MUTE_MEMBERS));
}

Value state_record(const World& world, Snowflake person, const VoiceState& state) {
  Value record = object({{"user_id", person},
                         {"channel_id", state.channel},
                         {"session_id", state.session},
                         {"suppress", state.flags["suppress"].boolean()},
                         {"request_to_speak_timestamp", state.flags["request_to_speak_timestamp"]}});
  for (const char* flag : {"self_mute", "self_deaf", "self_video", "self_stream"})
    record.set(flag, state.flags[flag].boolean());
  const Value member = state.guild ? member_record(world, world.guilds.at(*state.guild), person) : Value();
  for (const char* flag : {"mute", "deaf"}) record.set(flag, member[flag].boolean());
  return state.guild ? merged(record, object({{"guild_id", state.guild}, {"member", member}})) : record;
}

// People who can't see the channel are told, too: they may see it again later, and would never hear that somebody has
// left.
void tell(World& world, const VoiceState& state, const Value& record) {
  if (state.guild)
    world.tell_guild(world.guilds.at(*state.guild), "VOICE_STATE_UPDATE", record);
  else
    world.tell_channel(world.channels.at(state.channel), "VOICE_STATE_UPDATE", record);
}

void tell_state(World& world, Snowflake person, const VoiceState& state) {
  tell(world, state, state_record(world, person, state));
}

Value call_record(World& world, Snowflake channel) {
  const std::set<Snowflake>& rung = world.state<Seats>().ringing.at(channel);
  Value states = json::list();
  for (const Snowflake person : people_in_voice(world, channel))
    states.push(state_record(world, person, *voice_state_of(world, person)));
  return object({{"channel_id", channel},
                 {"region", "local"},
                 {"ringing", std::vector(rung.begin(), rung.end())},
                 {"voice_states", std::move(states)}});
}

// The message about the call that runs in a conversation. Null: somebody has deleted it.
Value* running_call(Channel& channel) {
  const auto is_running = [](const Value& message) {
    return message["call"].has("participants") && message["call"]["ended_timestamp"].is_null();
  };
  const auto told = std::ranges::find_if(channel.messages, is_running);
  return told == channel.messages.end() ? nullptr : &*told;
}

void begin_call(World& world, Channel& channel, Snowflake person) {
  world.tell_channel(channel, "CALL_CREATE", call_record(world, channel.id));
  const Value call = object({{"participants", json::list()}, {"ended_timestamp", nullptr}});
  post_message(world, channel, world.people.at(person), object({{"type", model::message_type::CALL}, {"call", call}}));
}

void end_call(World& world, Channel& channel) {
  world.tell_channel(channel, "CALL_DELETE", object({{"channel_id", channel.id}}));
  Value* const told = running_call(channel);
  if (!told) return;
  told->set("call", merged((*told)["call"], object({{"ended_timestamp", timestamp()}})));
  world.tell_channel(channel, "MESSAGE_UPDATE", *told);
}

void note_participant(Channel& channel, Snowflake person) {
  Value* const told = running_call(channel);
  if (!told) return;
  Value people = (*told)["call"]["participants"];
  if (!std::ranges::count(people.items(), person, id_of)) people.push(person);
  told->set("call", merged((*told)["call"], object({{"participants", std::move(people)}})));
}

// Sends no voice state: a move within a guild is one update, not a leave and a join.
void vacate(World& world, Snowflake person) {
  end_streams_of(world, person);
  Seats& seats = world.state<Seats>();
  const VoiceState state = std::move(seats.by_person.extract(person).mapped());
  world.state<VoiceRooms>().dismiss(server_of(state), person.value);
  if (people_in_voice(world, state.channel).empty() && seats.ringing.erase(state.channel))
    end_call(world, world.channels.at(state.channel));
}

void send_to_voice_server(World& world, Snowflake person, const VoiceState& state) {
  const auto pass = world.state<VoiceRooms>().admit(server_of(state), state.channel.value, person.value, state.session);
  Value server = object({{"token", pass.token}, {"endpoint", pass.endpoint}});
  server.set(state.guild ? "guild_id" : "channel_id", Snowflake{server_of(state)});
  world.tell(person, "VOICE_SERVER_UPDATE", server);
}

}

const VoiceState* voice_state_of(World& world, Snowflake person) {
  const auto& seats = world.state<Seats>().by_person;
  const auto found = seats.find(person);
  return found == seats.end() ? nullptr : &found->second;
}

std::vector<Snowflake> people_in_voice(World& world, Snowflake channel) {
  std::vector<Snowflake> people;
  for (const auto& [person, state] : world.state<Seats>().by_person)
    if (state.channel == channel) people.push_back(person);
  return people;
}

void join_voice(World& world, const Channel& channel, Snowflake person, std::string session, const Value& flags) {
  if (const VoiceState* before = voice_state_of(world, person)) {
    if (before->channel == channel.id && before->session == session) return change_voice_flags(world, person, flags);
    before->guild && before->guild == channel.guild ? vacate(world, person) : leave_voice(world, person);
  }
  Seats& seats = world.state<Seats>();
  const Value joined = merged(flags, object({{"suppress", joins_as_listener(world, channel, person)}}));
  const VoiceState& state = seats.by_person[person] = {channel.id, channel.guild, std::move(session), joined};
  tell_state(world, person, state);
  if (!channel.guild) {
    Channel& conversation = world.channels.at(channel.id);
    if (seats.ringing.try_emplace(channel.id).second) begin_call(world, conversation, person);
    note_participant(conversation, person);
  }
  set_ringing(world, channel, {person}, false);
  send_to_voice_server(world, person, state);
}

void change_voice_flags(World& world, Snowflake person, const Value& flags) {
  if (!voice_state_of(world, person)) return;
  VoiceState& state = world.state<Seats>().by_person.at(person);
  state.flags = merged(state.flags, flags);
  tell_state(world, person, state);
}

void leave_voice(World& world, Snowflake person) {
  if (!voice_state_of(world, person)) return;
  end_streams_of(world, person);
  const VoiceState& state = *voice_state_of(world, person);
  tell(world, state, merged(state_record(world, person, state), object({{"channel_id", nullptr}})));
  vacate(world, person);
}

void leave_voice_in(World& world, const Guild& guild, Snowflake person) {
  if (const VoiceState* state = voice_state_of(world, person); state && state->guild == guild.id)
    leave_voice(world, person);
}

void leave_voice_with_session(World& world, Snowflake person, std::string_view session) {
  if (const VoiceState* state = voice_state_of(world, person); state && state->session == session)
    leave_voice(world, person);
}

void set_ringing(World& world, const Channel& channel, const std::vector<Snowflake>& people, bool is_ringing) {
  auto& calls = world.state<Seats>().ringing;
  if (!calls.contains(channel.id)) return;
  std::set<Snowflake> rung = calls[channel.id];
  for (const Snowflake person : people) is_ringing ? void(rung.insert(person)) : void(rung.erase(person));
  for (const Snowflake present : people_in_voice(world, channel.id)) rung.erase(present);
  if (std::exchange(calls[channel.id], rung) != rung)
    world.tell_channel(channel, "CALL_UPDATE", call_record(world, channel.id));
}

Value voice_state_records(World& world, const Guild& guild) {
  Value records = json::list();
  for (const auto& [person, state] : world.state<Seats>().by_person)
    if (state.guild == guild.id) records.push(state_record(world, person, state));
  return records;
}

std::vector<Value> call_records(World& world, Snowflake viewer) {
  std::vector<Value> records;
  for (const auto& [channel, rung] : world.state<Seats>().ringing)
    if (std::ranges::count(world.channels.at(channel).people, viewer)) records.push_back(call_record(world, channel));
  return records;
}

}
