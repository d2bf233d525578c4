#include "voice/call/voice_module.h"

#include "platform/audio_devices.h"
#include "voice/session/engine.h"

namespace {

// Never destroyed: threads of a call may run until the very end.
voice::Engine* start(voice::Controls& controls, const base::LogSink& log) {
  base::forward_log_to(log);
  auto& devices = *audio_devices::system_devices().release();
  auto& sources = *voice::share::system_sources(controls).release();
  return voice::make_engine(controls, devices, sources).release();
}

}

extern "C" [[gnu::visibility("default")]] const voice::VoiceModule talverno_voice;

const voice::VoiceModule talverno_voice{start};
