#include "media/audio/speaker.h"

#include <atomic>

#include "base/log.h"
#include "voice/call/controls.h"

namespace audio {

std::unique_ptr<sound_output::Output> open_chosen_speaker(const media_files::SoundForm& form, const char* purpose) {
  static std::atomic<bool> is_missing = false;
  auto output =
      sound_output::open(form.rate, form.channels, purpose, voice::controls().audio().output_device.value_or(""));
  if (!output && !is_missing.exchange(true))
    log::warn("talverno::audio", "{}: no audio output: {}", purpose, output.error().text);
  if (!output) return nullptr;
  is_missing = false;
  return std::move(*output);
}

}
