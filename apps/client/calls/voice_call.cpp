#include "calls/voice_call.h"

#include <algorithm>

#include "app/navigation.h"
#include "app/settings/preferences.h"
#include "app/sounds.h"
#include "backend/commands/voice.h"
#include "backend/link.h"
#include "base/log.h"
#include "discord/addresses.h"
#include "local/prefs/notifications.h"
#include "local/prefs/voice.h"
#include "store/users.h"

namespace voice_call {
namespace {

namespace commands = app::commands;
using audio::SoundCue;

void apply_self_voice_state(App& app, SoundCue cue) {
  play_call_cue(app, cue);
  prefs::save(app);
  if (!current(app)) return;
  const auto [mute, deaf] = app.state<prefs::SelfVoice>();
  log::info(LOG, "voice: self mute {} deaf {}", mute || deaf, deaf);
  send_command(app.link(), commands::SetMuteDeaf{mute || deaf, deaf});
}

}

VoiceCall* current(App& app) {
  auto& call = app.state<Current>().call;
  return call ? &*call : nullptr;
}

bool is_connected(App& app) {
  const VoiceCall* call = current(app);
  return call && call->connected;
}

bool is_in(App& app, Snowflake channel) {
  const VoiceCall* call = current(app);
  return call && call->channel == channel;
}

bool is_in_guild(App& app, Snowflake guild) {
  const VoiceCall* call = current(app);
  return call && call->guild == guild;
}

bool waits_for_gateway(App& app) {
  const VoiceCall* call = current(app);
  return !(call && call->connected) && app.state<Current>().course.gateway.is_away;
}

bool is_speaking(App& app, Snowflake user) {
  const VoiceCall* call = current(app);
  return call && call->speaking.contains(user);
}

bool is_deafened(App& app) {
  return app.state<prefs::SelfVoice>().self_deaf || own_voice_flags(app).server_deafened;
}

store::VoiceFlags voice_flags(App& app, Snowflake channel, Snowflake user) {
  store::VoiceFlags flags = store::voice_state_flags(app.store(), channel, user);
  if (!store::is_me(app.store(), user) || !is_in(app, channel)) return flags;
  const auto& own = app.state<prefs::SelfVoice>();
  flags.self_muted = own.self_mute || own.self_deaf;
  flags.self_deafened = own.self_deaf;
  flags.muted = flags.self_muted || flags.server_imposed;
  flags.deafened = flags.self_deafened || flags.server_deafened;
  return flags;
}

store::VoiceFlags own_voice_flags(App& app) {
  const VoiceCall* call = current(app);
  return call && app.store()->me ? voice_flags(app, call->channel, app.store()->me->id) : store::VoiceFlags();
}

std::optional<Snowflake> call_asked_for(App& app) {
  const auto& started = app.state<Ringing>().started;
  return started && started->step == StartedCall::Asking ? std::optional(started->channel) : std::nullopt;
}

bool is_calling(App& app, Snowflake channel) {
  const auto& started = app.state<Ringing>().started;
  return started && started->channel == channel;
}

void stop_calling(App& app) {
  app.state<Ringing>().started.reset();
}

std::optional<Snowflake> incoming_ring(App& app) {
  const auto& me = app.store()->me;
  const auto& ringing = app.state<Ringing>();
  for (const auto& [channel, rung] : ringing.calls)
    if (me && std::ranges::count(users_being_rung(app, channel), me->id) && !is_in(app, channel) &&
        !ringing.declined.contains(channel))
      return channel;
  return {};
}

std::span<const Snowflake> users_being_rung(App& app, Snowflake channel) {
  const auto& calls = app.state<Ringing>().calls;
  const auto found = calls.find(channel);
  const bool may_have_ended = app.state<Current>().course.gateway.is_away;
  return found == calls.end() || may_have_ended ? std::span<const Snowflake>() : found->second;
}

void show_call(App& app) {
  if (const VoiceCall* call = current(app)) return app::open_view(app, call->guild, call->channel);
  if (const auto channel = call_asked_for(app)) app::open_view(app, {}, *channel);
}

// Unmuting also undeafens.
void toggle_mute(App& app) {
  auto& self = app.state<prefs::SelfVoice>();
  const bool was_deaf = std::exchange(self.self_deaf, false);
  self.self_mute = !self.self_mute && !was_deaf;
  apply_self_voice_state(app, was_deaf ? SoundCue::Undeafen : self.self_mute ? SoundCue::Mute : SoundCue::Unmute);
}

void toggle_deafen(App& app) {
  auto& self = app.state<prefs::SelfVoice>();
  self.self_deaf = !self.self_deaf;
  apply_self_voice_state(app, self.self_deaf ? SoundCue::Deafen : SoundCue::Undeafen);
}

void play_call_cue(App& app, SoundCue cue) {
  const auto& wanted = app.state<prefs::VoicePrefs>();
  if (wanted.sounds) app::play_cue(app, cue, wanted.output_volume / 100);
}

std::string voice_server_label(std::string_view endpoint) {
  for (const std::string_view scheme : {"wss://", "ws://"})
    if (endpoint.starts_with(scheme)) endpoint.remove_prefix(scheme.size());
  std::string_view host = endpoint.substr(0, endpoint.find_first_of(":/"));
  if (host.ends_with(discord::addresses::VOICE_DOMAIN)) host.remove_suffix(discord::addresses::VOICE_DOMAIN.size());
  return std::string(host);
}

}
