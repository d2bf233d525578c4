#include "backend/tasks/voice_calls.h"

#include <algorithm>
#include <cmath>

#include "backend/events/voice.h"
#include "backend/gateway_payloads.h"
#include "backend/network_side.h"
#include "base/log.h"
#include "discord/api/fingerprint.h"
#include "discord/api/server.h"
#include "voice/call/controls.h"

namespace backend {
namespace {

constexpr const char* LOG = "talverno::backend";
constexpr const char* NO_CALL = "you're not connected to voice";

using Opened = Result<std::shared_ptr<voice::CameraFeed>>;

Opened no_camera(std::string why) {
  return std::unexpected(base::Error{std::move(why)});
}

void tell_voice_state(NetworkSide& side) {
  if (!side.voice.state) return;
  side.session->is_voice_told = *side.session->is_connected;
  if (side.session->is_voice_told)
    side.session->gateway.send(voice_state_payload(*side.voice.state, side.voice.has_camera));
}

// Mute flags and camera are sent together with the channel. After a network loss that could undo a move by the user or
// a moderator, so they wait until the interface is sure of the seat again.
void tell_change(NetworkSide& side) {
  if (side.session->is_voice_told) tell_voice_state(side);
}

// A user who is shown as muted sends nothing, whether or not the server would pass it on.
voice::CallSettings call_settings(const VoiceSide& voice) {
  voice::CallSettings settings = voice.settings;
  settings.self_mute |= voice.server_muted;
  settings.self_deaf |= voice.server_deafened;
  return settings;
}

void apply_settings(VoiceSide& voice) {
  if (voice.call) voice.call->apply(call_settings(voice));
}

void silence(VoiceSide& voice, bool self_mute, bool self_deaf) {
  voice.settings.self_mute = self_mute;
  voice.settings.self_deaf = self_deaf;
  apply_settings(voice);
}

// Returns whether it was on or starting.
bool release_camera(VoiceSide& voice) {
  if (voice.call) voice.call->set_camera(nullptr);
  const bool was_starting = std::exchange(voice.camera_start, {}) != nullptr;
  return std::exchange(voice.has_camera, false) || was_starting;
}

void take_camera_away(NetworkSide& side) {
  if (release_camera(side.voice)) side.session->events.send(events::Camera{nullptr});
}

Opened open_camera(voice::Engine& engine, const std::string& id, const voice::Redraw& redraw) {
  if (!id.empty()) return engine.open_camera(id, redraw);
  const auto cameras = engine.cameras();
  return cameras && !cameras->empty() ? engine.open_camera(cameras->front().id, redraw)
                                      : no_camera("no camera is connected");
}

// `side` lives as long as `wanted` does. A camera that the preview has just released may still be busy.
net::Task<> start_call_camera(NetworkSide& side, std::weak_ptr<void> wanted, std::string id, voice::Redraw redraw) {
  constexpr int TRIES = 3;
  constexpr std::chrono::milliseconds PAUSE{400};
  Opened opened;
  for (int tried = 1;; ++tried) {
    co_await net::run_blocking([&] { opened = open_camera(*voice::loaded_engine(), id, redraw); });
    if (opened || tried == TRIES) break;
    co_await net::sleep(PAUSE);
    if (wanted.expired()) co_return;
  }
  if (wanted.expired()) co_return;
  side.voice.camera_start.reset();
  if (opened && !side.voice.call->set_camera(*opened)) opened = no_camera("the call has ended");
  side.voice.has_camera = opened.has_value();
  if (opened) tell_change(side);
  side.session->events.send(events::Camera{std::move(opened)});
}

voice::Login stream_login(const commands::StreamServer& server) {
  return {server.endpoint,   server.token,         server.voice_session_id,
          server.user.value, server.rtc_server_id, server.rtc_channel_id};
}

voice::Report stream_forwarder(const NetworkSide& side, uint64_t stream) {
  return [events = side.session->events, stream](voice::VoiceEvent event) {
    if (std::holds_alternative<voice::Connected>(event)) events.send(events::Stream{.stream = stream});
    if (auto* ended = std::get_if<voice::Ended>(&event))
      events.send(events::Stream{stream, true, std::move(ended->failure)});
  };
}

}

void update_voice_state(NetworkSide& side, commands::UpdateVoiceState&& state) {
  take_camera_away(side);
  silence(side.voice, state.self_mute, state.self_deaf);
  side.voice.state = state;
  tell_voice_state(side);
  if (!state.channel) side.voice.state.reset();
  side.session->gateway.check();  // a user who joins shouldn't wait for a lost connection
}

void check_gateway(NetworkSide& side, commands::CheckGateway&&) {
  side.session->gateway.check();
}

void follow_voice_state(NetworkSide& side, commands::FollowVoiceState&& told) {
  if (side.voice.state) side.voice.state->channel = told.channel;
  side.voice.server_muted = told.server_muted;
  side.voice.server_deafened = told.server_deafened;
  apply_settings(side.voice);
  side.session->is_voice_told &= told.is_certain;
  if (told.is_certain && !side.session->is_voice_told) tell_voice_state(side);
}

void start_voice_call(NetworkSide& side, commands::StartVoiceCall&& start) {
  const auto report = [events = side.session->events, attempt = start.attempt](voice::VoiceEvent event) {
    events.send(events::Voice{attempt, std::move(event)});
  };
  const auto engine = voice::engine();
  if (!engine) return report(voice::Ended{voice::Failure{engine.error().text, voice::Failure::Final}});
  voice::controls().set_server(discord::server::base_url(), discord::fingerprint::user_agent());
  auto& call = side.voice.call;
  if (!call) {
    side.voice.redraw = std::move(start.redraw);
    call = (*engine)->make_call(call_settings(side.voice), side.voice.redraw);
    side.session->events.send(events::CallMedia{call->remote_video()});
  }
  call->connect(
      {start.endpoint, start.token, start.session_id, start.user.value, start.server.value, start.channel.value},
      report);
}

void stop_voice_call(NetworkSide& side, commands::StopVoiceCall&&) {
  take_camera_away(side);
  side.session->is_voice_told = false;
  side.voice.call.reset();
}

void set_mute_deaf(NetworkSide& side, commands::SetMuteDeaf&& set) {
  silence(side.voice, set.self_mute, set.self_deaf);
  if (!side.voice.state)
    return log::info(LOG, "voice: mute/deafen changed but no voice channel is known to the backend");
  side.voice.state->self_mute = set.self_mute;
  side.voice.state->self_deaf = set.self_deaf;
  tell_change(side);
}

void set_user_volume(NetworkSide& side, commands::SetUserVolume&& set) {
  auto& percents = side.voice.settings.percent;
  if (const auto percent = uint16_t(std::lround(std::clamp(set.volume, 0.f, 2.f) * 100)); percent == 100)
    percents.erase(set.user.value);
  else
    percents[set.user.value] = percent;
  apply_settings(side.voice);
}

void set_voice_bitrate(NetworkSide& side, commands::SetVoiceBitrate&& set) {
  log::info(LOG, "voice: sending at the channel's {} kbit/s", set.bits_per_second / 1000);
  side.voice.settings.bitrate = set.bits_per_second;
  apply_settings(side.voice);
}

// Turning it off sends no event, which would be taken for the answer to the next start.
void set_camera(NetworkSide& side, commands::SetCamera&& set) {
  if (release_camera(side.voice)) tell_change(side);
  if (!set.camera) return;
  if (!side.voice.call) return side.session->events.send(events::Camera{no_camera(NO_CALL)});
  side.voice.camera_start = std::make_shared<bool>();
  net::spawn(start_call_camera(side, side.voice.camera_start, std::move(*set.camera), side.voice.redraw));
}

void connect_own_stream(NetworkSide& side, commands::ConnectOwnStream&& start) {
  const uint64_t stream = start.server.stream;
  const voice::Report report = stream_forwarder(side, stream);
  if (!side.voice.call) return report(voice::Ended{voice::Failure{NO_CALL}});
  const voice::ShareWish wish{start.source_id, start.height, start.frames_per_second, start.with_audio};
  side.session->events.send(events::StreamSession{
      .stream = stream, .own = side.voice.call->go_live(stream_login(start.server), wish, report)});
}

void connect_watched_stream(NetworkSide& side, commands::ConnectWatchedStream&& start) {
  const uint64_t stream = start.server.stream;
  const voice::Report report = stream_forwarder(side, stream);
  if (!side.voice.call) return report(voice::Ended{voice::Failure{NO_CALL}});
  side.session->events.send(
      events::StreamSession{.stream = stream, .watched = side.voice.call->watch(stream_login(start.server), report)});
}

}
