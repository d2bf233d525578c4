#include "media/audio/speaker.h"

#include <algorithm>
#include <atomic>
#include <cmath>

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

void apply_volume(std::span<float> samples, float volume) {
  for (float& sample : samples) {
    const float heard = std::isfinite(sample) ? std::clamp(sample, -1.f, 1.f) : 0.f;
    sample = std::clamp(heard * volume, -1.f, 1.f);
  }
}

}
