/*
 * Turns each input sample into none, one or several samples at 48 kHz. The constructor works out a
 * set of filter weights for each phase between two input samples; push() stores the sample, then
 * weighs the stored window once for each output that falls due. position_ carries the remainder
 * over to the next call.
 */
#include "voice/audio/microphone/resampler.h"

#include <numbers>
#include <numeric>

namespace voice::audio {
namespace {

constexpr double HALF_WIDTH = 32;  // of the filter, in samples of the slower side
constexpr double CUTOFF = 0.9, KAISER_BETA = 5.65;
constexpr size_t MOST_PHASES = 1024;

double bessel_i0(double x) {
  double sum = 1, term = 1;
  for (int n = 1; term > 1e-12 * sum; ++n) sum += term *= (x / (2 * n)) * (x / (2 * n));
  return sum;
}

double windowed_sinc(double distance) {
  if (distance >= HALF_WIDTH) return 0;
  const double angle = CUTOFF * std::numbers::pi * distance, out = distance / HALF_WIDTH;
  return (angle == 0 ? 1 : std::sin(angle) / angle) * bessel_i0(KAISER_BETA * std::sqrt(1 - out * out));
}

}

CaptureResampler::CaptureResampler(uint32_t rate)
    : up_(SAMPLE_RATE / std::gcd(rate, SAMPLE_RATE)), down_(rate / std::gcd(rate, SAMPLE_RATE)) {
  if (rate == SAMPLE_RATE) return;
  // For a faster input the filter is stretched, so that it cuts below the output's range: 96 kHz
  // gives scale 0.5 and 128 taps.
  const double scale = std::min(double(SAMPLE_RATE) / rate, 1.0), half = std::ceil(HALF_WIDTH / scale);
  phases_ = std::min<size_t>(up_, MOST_PHASES);
  taps_ = 2 * size_t(half);
  history_.resize(2 * taps_);

  std::vector<double> filter(taps_);
  for (size_t phase = 0; phase < phases_; ++phase) {
    const double centre = double(phase) / double(phases_) + half - 1;
    for (size_t tap = 0; tap < taps_; ++tap) filter[tap] = windowed_sinc(std::abs(double(tap) - centre) * scale);
    // Each phase's weights are made to sum to 1, so that a constant level comes out the same in
    // every phase.
    const double sum = std::reduce(filter.begin(), filter.end());
    for (const double weight : filter) filters_.push_back(float(weight / sum));
  }
}

std::span<const float> CaptureResampler::push(float sample) {
  if (filters_.empty()) return {&(out_[0] = sample), 1};
  remember(sample);
  const float* window = &history_[oldest_];
  size_t count = 0;
  // At 44.1 kHz up_ is 160 and down_ 147: positions 0 and 147 each give a sample, and 294 - 160
  // leaves 134 for the next call.
  for (; position_ < up_; position_ += down_)
    out_[count++] = std::transform_reduce(window, window + taps_, &filters_[phases_ * position_ / up_ * taps_], 0.f);
  position_ -= up_;
  return {out_.data(), count};
}

void CaptureResampler::reset() {
  oldest_ = position_ = 0;
  // The next sample refills the history, so the old one needn't be cleared.
  is_primed_ = false;
}

void CaptureResampler::remember(float sample) {
  if (!std::exchange(is_primed_, true)) std::ranges::fill(history_, sample);  // otherwise the start would click
  history_[oldest_] = history_[oldest_ + taps_] = sample;
  oldest_ = (oldest_ + 1) % taps_;
}

}
