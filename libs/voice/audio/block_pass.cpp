#include "voice/audio/block_pass.h"

namespace voice::audio {
namespace {

Block amplified(Block block, float gain) {
  amplify(block, gain);
  return block;
}

// Takes only the blocks that are waiting now, so that a pass ends whatever the other thread does.
void take_waiting(BlockRing& ring, auto take) {
  for (size_t waiting = ring.size(); waiting > 0; --waiting) take(*ring.pop());
}

}

void BlockPass::run(Playback& playback, Capture* capture) {
  const AudioSettings settings = controls_.audio();
  const bool is_listening = capture && shared_.is_capture_enabled();
  const bool is_stale = shared_.resync.exchange(false);
  if (is_stale) processor_.forget_sound();
  if (is_stale || !is_listening) {
    gate_ = {};
    playback.played.clear();
    if (capture) capture->blocks.clear();
  }
  if (is_listening) {
    take_waiting(playback.played, [&](const Block& block) { processor_.process_render(block, settings); });
    take_waiting(capture->blocks, [&](Block block) { take_from_microphone(block, playback, settings); });
  } else {
    show_level(SILENT_DB);
  }
  play_others(playback, settings);
}

void BlockPass::show_level(float level_db) {
  shared_.level_db = level_db;
  if (use_ == Use::Call) controls_.input_level_db = level_db;
}

void BlockPass::take_from_microphone(Block& block, Playback& playback, const AudioSettings& settings) {
  const float gain_db = processor_.process_capture(block, settings);
  if (use_ == Use::Call && settings.listen_to_mic) playback.monitor.push(amplified(block, settings.output_gain));

  // Meter and threshold are both about the sound before automatic gain: the user sets the threshold by the meter.
  show_level(std::max(level_db(block) - gain_db, SILENT_DB));
  const TransmitMode mode = use_ == Use::Call ? controls_.transmit.load() : TransmitMode::VoiceActivity;
  if (!gate_.pass(block, mode, settings.gate_threshold_db + std::round(gain_db))) return;
  if (const auto pre_roll = gate_.take_pre_roll()) send(*pre_roll, playback, settings);
  send(block, playback, settings);
}

void BlockPass::send(Block block, Playback& playback, const AudioSettings& settings) {
  if (use_ == Use::MicTest)
    playback.blocks.push(amplified(block, settings.output_gain));
  else if (!shared_.captured.push(block))
    ++shared_.health.microphone_frames_dropped;
}

void BlockPass::play_others(Playback& playback, const AudioSettings& settings) {
  if (!shared_.is_playback_enabled()) return shared_.mixed.clear();
  take_waiting(shared_.mixed, [&](const Block& block) {
    if (!playback.blocks.push(amplified(block, settings.output_gain))) ++shared_.health.playback_frames_dropped;
  });
}

}
