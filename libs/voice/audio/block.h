#pragma once

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <span>

namespace voice {

constexpr uint32_t SAMPLE_RATE = 48000;
constexpr size_t BLOCK_SAMPLES = 960;

// 20 ms of sound, from -1 to 1: what every queue of a call carries.
using Block = std::array<float, BLOCK_SAMPLES>;
using StereoBlock = std::array<float, 2 * BLOCK_SAMPLES>;  // left and right take turns

}

namespace voice::audio {

// Limits a sample to -1 to 1; what isn't a number becomes silence. The sound of others comes through here before their
// volume is applied: otherwise somebody who sends 200 times the full scale is as loud at 1 % as at 100 %.
inline float clamped(float sample) {
  return std::isfinite(sample) ? std::clamp(sample, -1.f, 1.f) : 0.f;
}

float level_db(std::span<const float>);  // of the mean square, from -100 to 0
void amplify(Block&, float gain);

}
