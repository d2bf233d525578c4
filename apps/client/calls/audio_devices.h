#pragma once

#include <optional>

#include "app/app.h"
#include "voice/call/engine.h"

namespace voice_call {

// Call in every frame that shows the devices: they are listed again every five seconds. None: the first list isn't
// there yet.
const std::optional<voice::AudioDeviceList>& audio_devices(app::App&);

}
