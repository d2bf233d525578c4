#pragma once

#include <memory>

#include "platform/audio_devices.h"
#include "voice/call/controls.h"
#include "voice/call/engine.h"
#include "voice/share/sources.h"

namespace voice {

// For the module and for tests. The arguments must outlive the engine. It outlives its handles, as it waits for their
// threads.
std::unique_ptr<Engine> make_engine(Controls&, audio_devices::Devices&, share::Sources&);

}
