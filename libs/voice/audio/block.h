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

// Within -1 and 1; what is no number is silence. Others' sounds come first through this, then to the volume that was
// chosen for them: else whoever sends 200 times the full scale is as loud at 1 % as at 100 %.
inline float tamed(float sample) {
  return std::isfinite(sample) ? std::clamp(sample, -1.f, 1.f) : 0.f;
}

float level_db(std::span<const float>);  // of the mean square, from -100 to 0
void amplify(Block&, float gain);

}
