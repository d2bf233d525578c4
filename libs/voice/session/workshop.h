#pragma once

#include <memory>

#include "platform/audio_devices.h"
#include "voice/call/controls.h"
#include "voice/session/threads.h"
#include "voice/share/sources.h"
#include "voice/video/decoder.h"

namespace voice {

// What every handle of one engine works with.
struct Workshop {
  Controls& controls;
  audio_devices::Devices& devices;
  share::Sources& sources;
  Threads threads;

  video::DecoderSetup decoder_setup() const;  // for streams

  // Dropping the last copy doesn't wait for the camera or the screen to close.
  std::shared_ptr<share::Capture> hold(share::Capture) const;
};

}
