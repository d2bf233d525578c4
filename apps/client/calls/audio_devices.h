#pragma once

#include <optional>

#include "app/app.h"
#include "voice/call/engine.h"

namespace voice_call {

// Ask in every frame that shows them: they are listed anew every five seconds. None: the first list is on its way.
const std::optional<voice::AudioDeviceList>& audio_devices(app::App&);

}
