#include "store/voice_states.h"

#include <algorithm>

#include "base/json/record.h"
#include "store/channel_tree.h"
#include "store/channels.h"
#include "store/guilds.h"
#include "store/members.h"
#include "store/payload.h"
#include "store/writer.h"

namespace store {
namespace {

constexpr json::Fields voice_state_fields{
    json::nullable<&VoiceState::channel>("channel_id"),
    json::nullable<&VoiceState::guild>("guild_id"),
    json::nullable<&VoiceState::mute>("mute"),
    json::nullable<&VoiceState::deaf>("deaf"),
    json::nullable<&VoiceState::suppress>("suppress"),
    json::nullable<&VoiceState::self_mute>("self_mute"),
    json::nullable<&VoiceState::self_deaf>("self_deaf"),
    json::nullable<&VoiceState::self_stream>("self_stream"),
    json::nullable<&VoiceState::self_video>("self_video"),
};

const VoiceState* state_in(const Store& store, Snowflake channel, Snowflake user) {
  const auto* states = look_up(store->voice_states, user);
  if (!states) return nullptr;
  const auto place = std::ranges::find(*states, channel, &VoiceState::channel);
  return place == states->end() ? nullptr : &*place;
}

// The user's state in the guild or, without one, in a private call.
VoiceState* seat_in(const Writer& writer, std::optional<Snowflake> guild, Snowflake user) {
  auto* states = look_up(writer->voice_states, user);
  if (!states) return nullptr;
  const auto place = std::ranges::find(*states, guild, &VoiceState::guild);
  return place == states->end() ? nullptr : &*place;
}

VoiceDates& dates_of(const Writer& writer, std::optional<Snowflake> guild, Snowflake user) {
  return writer.index.dates.voice[guild.value_or(Snowflake{})][user];
}

// Counts as a change in the channel's own guild, whatever guild the voice state names.
void voice_changed(const Writer& writer, Snowflake channel) {
  const Channel* known = look_up(writer->channels, channel);
  if (GuildIndex* guild = known && known->guild_id ? look_up(writer.index.guilds, *known->guild_id) : nullptr)
    guild->voice.reset();
  ++writer->revisions.voice;
}

void leave_channel(const Writer& writer, Snowflake channel, Snowflake user) {
  auto* members = look_up(writer->voice_channel_members, channel);
  if (members && std::erase(*members, user) && members->empty()) writer->voice_channel_members.erase(channel);
  voice_changed(writer, channel);
}

void put_state(const Writer& writer, Snowflake user, const VoiceState& fresh) {
  auto& states = writer->voice_states[user];
  const auto names_it_too = [&](const VoiceState& other) {
    return other.channel == fresh.channel && other.guild != fresh.guild;
  };
  if (std::erase_if(states, names_it_too)) leave_channel(writer, fresh.channel, user);  // nobody is there twice
  const auto place = std::ranges::find(states, fresh.guild, &VoiceState::guild);
  const bool moved = place == states.end() || place->channel != fresh.channel;
  if (moved && place != states.end()) leave_channel(writer, place->channel, user);
  if (moved) writer->voice_channel_members[fresh.channel].push_back(user);
  if (place == states.end())
    states.push_back(fresh);
  else
    *place = fresh;
  voice_changed(writer, fresh.channel);
}

// When a dispatch is heard again, only what moderators impose counts: no change of mine shows somebody in another
// channel early.
void hear_state(const Writer& writer, Snowflake user, VoiceState told) {
  const VoiceState* known = seat_in(writer, told.guild, user);
  const bool is_heard_again = writer.as_of().is_heard_again();
  if (is_heard_again && !known) return;
  VoiceDates& dates = dates_of(writer, told.guild, user);
  const bool mute = writer.take_news(dates.mute) || !known ? told.mute : known->mute;
  const bool deaf = writer.take_news(dates.deaf) || !known ? told.deaf : known->deaf;
  if (is_heard_again) told = *known;
  told.mute = mute;
  told.deaf = deaf;
  put_state(writer, user, told);
}

}

void leave_voice(const Writer& writer, std::optional<Snowflake> guild, Snowflake user) {
  auto* states = look_up(writer->voice_states, user);
  if (!states) return;
  const auto place = std::ranges::find(*states, guild, &VoiceState::guild);
  if (place == states->end()) return;
  leave_channel(writer, place->channel, user);
  writer.index.dates.voice[guild.value_or(Snowflake{})].erase(user);
  states->erase(place);
  if (states->empty()) writer->voice_states.erase(user);
}

void empty_voice_channel(const Writer& writer, Snowflake channel) {
  const auto members = writer->voice_channel_members.extract(channel);
  if (!members) return;
  for (const Snowflake user : members.mapped())
    if (const VoiceState* state = state_in(writer.store(), channel, user)) leave_voice(writer, state->guild, user);
}

VoiceFlags voice_state_flags(const Store& store, Snowflake channel, Snowflake user) {
  const VoiceState* state = state_in(store, channel, user);
  if (!state) return {};
  return {.muted = state->self_mute || state->mute || state->suppress,
          .deafened = state->self_deaf || state->deaf,
          .server_imposed = state->mute || state->deaf || state->suppress,
          .may_only_listen = state->suppress,
          .server_muted = state->mute,
          .server_deafened = state->deaf,
          .streaming = state->self_stream,
          .camera = state->self_video,
          .self_muted = state->self_mute,
          .self_deafened = state->self_deaf};
}

std::span<const Snowflake> voice_members(const Store& store, Snowflake channel) {
  const auto* members = look_up(store->voice_channel_members, channel);
  return members ? std::span(*members) : std::span<const Snowflake>();
}

std::optional<Snowflake> voice_channel_of(const Store& store, Snowflake guild, Snowflake user) {
  if (const auto* states = look_up(store->voice_states, user))
    for (const VoiceState& state : *states)
      if (state.guild == guild) return state.channel;
  return {};
}

bool is_streaming(const Store& store, Snowflake user) {
  const auto* states = look_up(store->voice_states, user);
  return states && std::ranges::any_of(*states, &VoiceState::self_stream);
}

std::span<const Snowflake> guild_voice_summary(const Store& store, Snowflake id) {
  const Guild* known = guild(store, id);
  if (!known) return {};
  auto& voice = guild_index(store, *known).voice;
  if (!voice) {
    voice.emplace();
    for (const ChannelTreeEntry& entry : guild_channel_tree(store, id))
      if (entry.kind == ChannelTreeEntry::Channel && !voice_members(store, entry.id).empty())
        voice->push_back(entry.id);
  }
  return *voice;
}

std::vector<Snowflake> voice_users_to_fetch(const Store& store, Snowflake guild) {
  std::vector<Snowflake> missing;
  const auto* channels = look_up(store->guild_channels, guild);
  if (!channels) return missing;
  for (const Snowflake channel : *channels)
    for (const Snowflake user : voice_members(store, channel)) {
      const bool known = store->users.contains(user) && member(store, guild, user);
      if (!known && !store->requested_members.contains({guild, user})) missing.push_back(user);
    }
  std::ranges::sort(missing);
  missing.erase(std::ranges::unique(missing).begin(), missing.end());
  return missing;
}

void apply_voice_state(Store& store, std::optional<Snowflake> guild, json::Reader& reader, AsOf as_of) {
  const auto user = reader.get<Snowflake>("user_id");
  VoiceState state;
  json::Reader payload = reader;
  if (!user.value) return;
  if (!voice_state_fields.read(payload, state, "VoiceState")) return skipped("voice state", payload);
  if (guild) state.guild = guild;

  const Writer writer(store, as_of);
  if (state.channel.value)
    hear_state(writer, user, state);
  else if (!as_of.is_heard_again())
    leave_voice(writer, state.guild, user);
  if (auto member = part(reader, "member"); state.guild && member && member->next() == json::Kind::Object)
    apply_member_update(store, *state.guild, *member, as_of);
}

void impose(Store& store, Snowflake guild, Snowflake user, Imposed what, bool on, AsOf as_of) {
  const Writer writer(store, as_of);
  VoiceState* seat = seat_in(writer, guild, user);
  if (!seat) return;
  VoiceDates& dates = dates_of(writer, guild, user);
  const bool mutes = what == Imposed::Mute;
  if (!writer.take_news(mutes ? dates.mute : dates.deaf)) return;
  (mutes ? seat->mute : seat->deaf) = on;
  voice_changed(writer, seat->channel);
}

}
