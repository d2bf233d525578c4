#pragma once

#include "base/log_sink.h"
#include "voice/call/controls.h"
#include "voice/call/engine.h"

// What the module with the engine offers. Private to this library.
namespace voice {

struct VoiceModule {
  Engine* (*start)(Controls&, const base::LogSink&);  // once
};

}
