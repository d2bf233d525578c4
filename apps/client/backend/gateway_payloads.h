#pragma once

#include "backend/commands/servers.h"
#include "backend/commands/session.h"
#include "backend/commands/soundboard.h"
#include "backend/commands/streams.h"
#include "backend/commands/voice.h"
#include "base/json/value.h"

// Commands that the gateway itself answers, as its payloads.
namespace backend {

json::Value member_list_subscription(const commands::SubscribeMemberList&);
json::Value guild_subscription(const commands::SubscribeToGuild&);
json::Value member_request(const commands::RequestGuildMembers&);
json::Value member_search(const commands::SearchGuildMembers&);
json::Value sounds_request(const commands::RequestSoundboardSounds&);
json::Value voice_state_payload(const commands::UpdateVoiceState&, bool self_video);
json::Value create_stream(const commands::CreateStream&);
json::Value watch_stream(const commands::WatchStream&);
json::Value delete_stream(const commands::DeleteStream&);
json::Value set_stream_paused(const commands::SetStreamPaused&);

}
