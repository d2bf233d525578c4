/*
 * Stores the settings that calls read: numbers are limited on the way in, kept under one mutex and
 * handed out as copies, so a reader's values don't change under it.
 */
#include "voice/call/controls.h"

#include <algorithm>
#include <cmath>

#include "base/text/characters.h"

namespace voice {
namespace {

float bounded(float value, float least, float most, float fallback) {
  // NaN would pass through std::clamp, so it takes the fallback, and so does infinity.
  return std::isfinite(value) ? std::clamp(value, least, most) : fallback;
}

}

void Controls::apply(AudioSettings settings) {
  const AudioSettings defaults;
  settings.input_gain = bounded(settings.input_gain, 0, 1, defaults.input_gain);
  settings.output_gain = bounded(settings.output_gain, 0, 2, defaults.output_gain);
  settings.gate_threshold_db = std::round(bounded(settings.gate_threshold_db, -80, 0, defaults.gate_threshold_db));

  const std::lock_guard lock(mutex_);
  // Compared before the old settings are overwritten. The counter grows under the lock, so whoever
  // sees the new number and then calls audio() gets the new settings.
  if (settings.input_device != audio_.input_device || settings.output_device != audio_.output_device)
    ++device_settings_generation_;
  audio_ = std::move(settings);
}

AudioSettings Controls::audio() const {
  const std::lock_guard lock(mutex_);
  return audio_;
}

void Controls::set_server(std::string base_address, std::string user_agent) {
  const std::lock_guard lock(mutex_);
  server_ = {std::string(text::trim(base_address)), std::move(user_agent)};
}

ServerFacts Controls::server() const {
  const std::lock_guard lock(mutex_);
  return server_;
}

Controls& controls() {
  static Controls& controls = *new Controls;  // never destroyed: threads of a call may read it until the very end
  return controls;
}

}
