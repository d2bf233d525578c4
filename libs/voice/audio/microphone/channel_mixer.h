#pragma once

#include <array>
#include <cstdint>
#include <span>

namespace voice::audio {

constexpr size_t MOST_CHANNELS = 8;

// Makes mono of the channels that carry the voice. A plain mean would halve a microphone on one input of two, and
// cancel one whose channels are in opposite phase.
class ChannelMixer {
 public:
  ChannelMixer(size_t channels, uint32_t rate);

  float mix(std::span<const float> frame);  // a sample of each channel

 private:
  void choose_channels();
  bool opposes_primary(size_t channel) const;

  std::array<float, MOST_CHANNELS> weights_{};
  std::array<float, MOST_CHANNELS> energy_{}, correlation_{};  // in this period; with the primary channel
  size_t channels_, primary_ = 0;
  uint32_t frames_ = 0, period_;
};

}
