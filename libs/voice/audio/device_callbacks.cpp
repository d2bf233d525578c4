#include "voice/audio/device_callbacks.h"

namespace voice::audio {
namespace {

bool is_silent(const Block& block) {
  return std::ranges::all_of(block, [](float sample) { return std::abs(sample) < 0.004f; });
}

bool has_changed(uint64_t& seen, uint64_t epoch) {
  return std::exchange(seen, epoch) != epoch;
}

}

Capture::Capture(Shared& shared, const audio_devices::Device& device)
    : shared_(shared), channels_(device.channels), mixer_(device.channels, device.rate), resampler_(device.rate) {}

void Capture::hear(std::span<const float> samples) {
  if (!samples.empty()) ++callbacks;
  const bool is_enabled = shared_.is_capture_enabled();
  if (has_changed(epoch_, shared_.microphone_epoch) || !is_enabled) {
    resampler_.reset();
    filled_ = 0;
  }
  if (!is_enabled) return;

  bool has_block = false, has_overrun = false;
  for (; samples.size() >= channels_; samples = samples.subspan(channels_))
    for (const float sample : resampler_.push(mixer_.mix(samples.first(channels_)))) {
      block_[filled_] = sample;
      filled_ = (filled_ + 1) % BLOCK_SAMPLES;
      if (filled_ > 0) continue;
      has_block = true;
      if (!blocks.push(block_)) has_overrun = true;
    }
  if (has_block) shared_.worker_bell.ring();
  if (!has_overrun) return;
  ++shared_.health.microphone_overruns;
  shared_.resync = true;
}

Playback::Playback(Shared& shared, const audio_devices::Device& device)
    : shared_(shared), channels_(device.channels), step_(double(SAMPLE_RATE) / device.rate) {}

void Playback::fill(std::span<float> samples) {
  const bool is_enabled = shared_.is_playback_enabled();
  if (has_changed(epoch_, shared_.speaker_epoch) || !is_enabled) reset();
  for (size_t at = 0; at < samples.size(); at += channels_)
    std::fill_n(&samples[at], std::min(channels_, samples.size() - at), is_enabled ? next_at_device_rate() : 0.f);
}

float Playback::next_at_device_rate() {
  for (; position_ >= 1; position_ -= 1) previous_ = std::exchange(current_, next_sample());
  const float sample = previous_ + float(position_) * (current_ - previous_);
  position_ += step_;
  return sample;
}

float Playback::next_sample() {
  if (cursor_ == BLOCK_SAMPLES) {
    const Block others = next_paced_block(), own = monitor.pop().value_or(Block{});
    for (size_t i = 0; i < BLOCK_SAMPLES; ++i) block_[i] = clamped(others[i] + own[i]);
    cursor_ = 0;
    played.push(block_);  // lost if the worker has fallen behind
  }
  return block_[cursor_++];
}

Block Playback::next_paced_block() {
  constexpr size_t TRIM_SILENCE_FROM = 4, TRIM_ANYTHING_FROM = 12;
  // After a pause, a single block waits for one turn. With a block in reserve, a late one makes no gap.
  const size_t queued = blocks.size();
  if (queued == 0 || (pause_ > 0 && queued == 1 && !has_waited_)) {
    has_waited_ = queued == 1;
    pause_ = std::min(pause_ + 1, LONG_PAUSE);
    return {};
  }
  if (pause_ > 0 && pause_ < LONG_PAUSE) ++shared_.health.playback_gaps;
  pause_ = 0;

  Block block = *blocks.pop();
  while (blocks.size() >= TRIM_ANYTHING_FROM || (blocks.size() >= TRIM_SILENCE_FROM && is_silent(block))) {
    block = *blocks.pop();
    ++shared_.health.playback_frames_trimmed;
  }
  return block;
}

void Playback::reset() {
  blocks.clear();
  monitor.clear();
  cursor_ = BLOCK_SAMPLES;
  previous_ = current_ = 0;
  position_ = 1;
  pause_ = LONG_PAUSE;
  has_waited_ = false;
}

}
