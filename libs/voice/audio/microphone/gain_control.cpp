/*
 * Measures each block, judges whether it is speech, steers a target gain and applies it under a
 * peak limit. The noise floor drops to a quieter block at once but climbs only 0.1 dB a block, so
 * a steady sound stops counting as speech once the floor is within 10 dB of it.
 */
#include "voice/audio/microphone/gain_control.h"

#include <limits>

namespace voice::audio {

float AutoGain::process(Block& block) {
  constexpr float FLOOR_RISE_DB = 0.1f, QUIETEST_SPEECH_DB = -65, ABOVE_FLOOR_DB = 10, HIGHEST_PEAK = 0.891f;
  const float level = level_db(block);
  noise_floor_db_ = std::min(level, noise_floor_db_ + FLOOR_RISE_DB);
  if (level > QUIETEST_SPEECH_DB && level > noise_floor_db_ + ABOVE_FLOOR_DB) follow_speech(level);

  float peak = 0;
  for (const float sample : block)
    if (std::isfinite(sample)) peak = std::max(peak, std::abs(sample));
  const float limit = peak > 0 ? HIGHEST_PEAK / peak : std::numeric_limits<float>::max();
  // Both ends of the ramp keep to the limit, so each gain between them does too.
  const float start = std::min(gain_, limit);
  gain_ = std::min(std::pow(10.f, target_db_ / 20), limit);

  if (start != 1 || gain_ != 1)
    for (size_t i = 0; i < BLOCK_SAMPLES; ++i)
      block[i] = clamped(block[i] * (start + (gain_ - start) * float(i) / BLOCK_SAMPLES));
  return 20 * std::log10(gain_);
}

void AutoGain::follow_speech(float level) {
  constexpr float WANTED_DB = -20, MOST_GAIN_DB = 30;
  speech_db_ = speech_db_ ? *speech_db_ + 0.05f * (level - *speech_db_) : level;
  const bool is_first_second = speech_blocks_++ < 50;
  const float rise = is_first_second ? 1 : 0.2f, fall = is_first_second ? 1 : 0.6f;
  const float wanted = std::clamp(WANTED_DB - *speech_db_, 0.f, MOST_GAIN_DB);
  // Steady speech at -40 dB gets its 20 dB within 20 blocks at first; after 50 speech blocks the
  // same rise takes 100.
  target_db_ += std::clamp(wanted - target_db_, -fall, rise);
}

}
