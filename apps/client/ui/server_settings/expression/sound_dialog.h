/*
 * A single dialog serves both cases; `draw` shows nothing until `open` was called.
 */
#pragma once

#include "discord/model/uploaded.h"
#include "ui/settings_frame/page.h"

// "Upload Sound" and "Edit Sound".
namespace ui::server_settings::sound_dialog {

// Without a sound the dialog starts a new one.
void open(App&, std::optional<SoundboardSound> edited = {});
void close(App&);
bool is_uploading(App&);
void draw(App&, Context&);

}
