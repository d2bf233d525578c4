#pragma once

#include <memory>
#include <optional>

#include "backend/commands/streams.h"
#include "backend/commands/voice.h"
#include "voice/call/engine.h"

// The account's voice state as the gateway is told, and the engine's call with its camera and streams.
namespace backend {

struct NetworkSide;

struct VoiceSide {
  std::optional<commands::UpdateVoiceState> state;  // while the account is in a call on this client
  voice::CallSettings settings;                     // kept from call to call
  bool server_muted = false, server_deafened = false;
  std::unique_ptr<voice::VoiceCall> call;
  voice::Redraw redraw;
  bool has_camera = false;
  std::shared_ptr<void> camera_start;  // held while a camera is being opened; without it, the camera comes too late
};

void update_voice_state(NetworkSide&, commands::UpdateVoiceState&&);
void check_gateway(NetworkSide&, commands::CheckGateway&&);
void follow_voice_state(NetworkSide&, commands::FollowVoiceState&&);
void start_voice_call(NetworkSide&, commands::StartVoiceCall&&);
void stop_voice_call(NetworkSide&, commands::StopVoiceCall&&);

void set_mute_deaf(NetworkSide&, commands::SetMuteDeaf&&);
void set_user_volume(NetworkSide&, commands::SetUserVolume&&);
void set_voice_bitrate(NetworkSide&, commands::SetVoiceBitrate&&);
void set_camera(NetworkSide&, commands::SetCamera&&);

void connect_own_stream(NetworkSide&, commands::ConnectOwnStream&&);
void connect_watched_stream(NetworkSide&, commands::ConnectWatchedStream&&);

}
