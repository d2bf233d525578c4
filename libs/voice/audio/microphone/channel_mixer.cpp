/*
 * Mixes each frame with the current weights while it sums, over a tenth of a second, each
 * channel's energy and its correlation with the primary one. choose_channels() turns those sums
 * into the weights for the next period. Until the first choice the channels count equally.
 */
#include "voice/audio/microphone/channel_mixer.h"

#include <algorithm>
#include <cmath>

#include "voice/audio/block.h"

namespace voice::audio {

ChannelMixer::ChannelMixer(size_t channels, uint32_t rate) : channels_(channels), period_(std::max(rate / 10, 1u)) {
  std::fill_n(weights_.begin(), channels, 1.f / float(channels));
}

float ChannelMixer::mix(std::span<const float> frame) {
  if (channels_ == 1) return clamped(frame[0]);
  const float primary = clamped(frame[primary_]);
  float mono = 0;
  for (size_t i = 0; i < channels_; ++i) {
    const float sample = clamped(frame[i]);
    energy_[i] += sample * sample;
    correlation_[i] += primary * sample;
    mono += weights_[i] * sample;
  }
  if (++frames_ == period_) {
    choose_channels();
    energy_ = correlation_ = {};
    frames_ = 0;
  }
  return mono;
}

void ChannelMixer::choose_channels() {
  constexpr float QUIET = 1e-8f, FAR_BELOW = 0.001f;  // -80 dB; -30 dB
  const size_t loudest = std::ranges::max_element(energy_) - energy_.begin();
  // Silence tells nothing about the channels, so the old weights stay.
  if (energy_[loudest] <= float(frames_) * QUIET) return;

  std::array<bool, MOST_CHANNELS> chosen{};
  for (size_t i = 0; i < channels_; ++i) chosen[i] = energy_[i] >= FAR_BELOW * energy_[loudest] && !opposes_primary(i);
  // A loudest channel in opposite phase to a primary that still counts is left out, so that the
  // sound doesn't flip. Either way one channel is chosen, so the count below isn't 0.
  chosen[loudest] = !(chosen[primary_] && opposes_primary(loudest));

  const float count = float(std::ranges::count(chosen, true));
  for (size_t i = 0; i < channels_; ++i) weights_[i] = chosen[i] ? 1 / count : 0;
  if (chosen[loudest]) primary_ = loudest;
}

bool ChannelMixer::opposes_primary(size_t channel) const {
  // Two channels of equal energy E in opposite phase correlate at -E, which is below -0.5 E.
  return correlation_[channel] < -0.5f * std::sqrt(energy_[primary_] * energy_[channel]);
}

}
