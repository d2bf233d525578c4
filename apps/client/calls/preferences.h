#pragma once

#include <filesystem>
#include <optional>

#include "app/app.h"
#include "local/prefs/voice.h"
#include "voice/call/engine.h"

// The voice preferences at work: app.state<prefs::VoicePrefs>(), its file and the engine.
namespace prefs {

void load_voice(app::App&, const std::filesystem::path& file);  // before it nothing is saved

// Gives the settings to the engine, to the push-to-talk key and to the running call and streams, and doesn't save them:
// for a slider that is dragged.
void apply_voice(app::App&);
void save_voice(app::App&);                        // and applies
void follow_server(app::App&, toolkit::Context&);  // each frame: its people have volumes of their own

enum class Direction : uint8_t { Input, Output };
void set_device(app::App&, Direction, std::optional<voice::AudioDevice>);  // none: the system's default; saves

// How loud somebody is applies at once. The caller saves it by save_voice, when the slider is let go.
void set_user_percent(app::App&, discord::model::Snowflake user, float percent);
void set_stream_percent(app::App&, discord::model::Snowflake streamer, float percent);
void set_locally_muted(app::App&, discord::model::Snowflake user, bool muted);

}
