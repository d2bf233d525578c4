#pragma once

#include <memory>

#include "platform/audio_devices.h"
#include "voice/call/controls.h"
#include "voice/call/engine.h"
#include "voice/share/sources.h"

namespace voice {

// For the module and for tests. What it is given outlives it, and it outlives its handles: it waits for their threads.
std::unique_ptr<Engine> make_engine(Controls&, audio_devices::Devices&, share::Sources&);

}
