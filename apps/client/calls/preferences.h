#pragma once

#include <filesystem>
#include <optional>

#include "app/app.h"
#include "local/prefs/voice.h"
#include "voice/call/engine.h"

// Applies and saves the voice preferences, which are app.state<prefs::VoicePrefs>().
namespace prefs {

void load_voice(app::App&, const std::filesystem::path& file);  // nothing is saved before this

// Passes the settings to the engine, the push-to-talk key, and the running call and streams. Doesn't save them: for a
// slider that is being dragged.
void apply_voice(app::App&);
void save_voice(app::App&);                        // also applies
void follow_server(app::App&, toolkit::Context&);  // each frame: each server has its own people, and so its own volumes

enum class Direction : uint8_t { Input, Output };
void set_device(app::App&, Direction, std::optional<voice::AudioDevice>);  // none: the system's default; saves

// These apply at once. The caller saves them by save_voice, when the slider is let go.
void set_user_percent(app::App&, discord::model::Snowflake user, float percent);
void set_stream_percent(app::App&, discord::model::Snowflake streamer, float percent);
void set_locally_muted(app::App&, discord::model::Snowflake user, bool muted);

}
