/*
 * Opens when a block is louder than the threshold, stays open through a hangover and closes after
 * a fade to silence. While closed in voice mode it keeps the latest block, which becomes the
 * pre-roll on opening.
 */
#include "voice/audio/microphone/voice_gate.h"

#include <limits>

namespace voice::audio {
namespace {

constexpr float LOWEST_THRESHOLD_DB = -80, HYSTERESIS_DB = 3;
constexpr float FADE_STEP = 1.f / 240;  // 5 ms

}

float speaking_threshold_db(TransmitMode mode, float gate_threshold_db) {
  if (mode == TransmitMode::KeyUp) return std::numeric_limits<float>::infinity();
  return mode == TransmitMode::KeyHeld ? LOWEST_THRESHOLD_DB : std::clamp(gate_threshold_db, LOWEST_THRESHOLD_DB, 0.f);
}

bool VoiceGate::pass(Block& block, TransmitMode mode, float threshold_db) {
  // During the hangover the threshold is 3 dB lower, so that a level close to it doesn't make the
  // gate flutter.
  const float threshold = speaking_threshold_db(mode, threshold_db) - (hangover_ > 0 ? HYSTERESIS_DB : 0);
  hangover_ = level_db(block) > threshold ? HANGOVER_BLOCKS : std::max(hangover_ - 1, 0);

  // With push-to-talk, what was said before the press is private.
  const bool is_by_voice = mode == TransmitMode::VoiceActivity;
  if (!is_by_voice) held_.reset();
  if (hangover_ == 0 && gain_ == 0) {
    if (is_by_voice) held_ = block;
    return false;
  }
  pre_roll_ = std::exchange(held_, std::nullopt);
  // Must come before the block's own fade, as both move gain_: the pre-roll takes the whole rise,
  // and the block starts at full gain.
  if (pre_roll_) fade(*pre_roll_, true);
  fade(block, hangover_ > 0);
  return true;
}

void VoiceGate::fade(Block& block, bool is_up) {
  for (float& sample : block) sample *= gain_ = std::clamp(gain_ + (is_up ? FADE_STEP : -FADE_STEP), 0.f, 1.f);
}

}
