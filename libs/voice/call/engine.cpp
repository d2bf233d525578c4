// The program's side, which loads the engine. It must name nothing of the engine itself, or the client would link its
// libraries.
#include "voice/call/engine.h"

#include <atomic>
#include <cstdlib>

#include "base/log.h"
#include "base/module.h"
#include "voice/call/voice_module.h"

namespace voice {
namespace {

std::atomic<Engine*> loaded = nullptr;

Result<Engine*> load() {
  const auto module = base::load_module<VoiceModule>("voice");
  if (!module) {
    log::error("talverno::voice", "voice: the engine didn't load: {}", module.error().text);
    return std::unexpected(base::Error{"The voice engine could not be loaded: " + module.error().text});
  }
  loaded = (*module)->start(controls(), base::own_log());
  return loaded;
}

}

Result<Engine*> engine() {
  static const auto& outcome = *new Result<Engine*>(load());
  return outcome;
}

Engine* loaded_engine() {
  return loaded;
}

bool desktop_picks_source() {
  const char* const display = std::getenv("WAYLAND_DISPLAY");
  return display && *display;
}

}
