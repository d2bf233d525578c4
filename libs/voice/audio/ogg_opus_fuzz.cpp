#include <cassert>
#include <string_view>

#include "voice/audio/ogg_opus.h"

// Anybody on a server can upload a sound for its soundboard.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size) {
  if (const auto sound = voice::audio::read_ogg_opus({reinterpret_cast<const char*>(bytes), size}))
    assert(sound->samples.size() % sound->channels == 0 && sound->samples.size() < 31u * 48000 * sound->channels);
  return 0;
}
