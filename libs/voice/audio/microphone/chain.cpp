/*
 * Keeps the stages in step with the settings and runs each block through them in place. Both
 * process calls begin with follow(), so a changed switch takes effect with the next block. Echo
 * goes first, then automatic gain, noise and the user's own gain.
 */
#include "voice/audio/microphone/chain.h"

namespace voice::audio {
namespace {

template <class Stage> void keep_while(bool is_on, std::optional<Stage>& stage, auto... making) {
  if (!is_on) stage.reset();
  if (is_on && !stage) stage.emplace(making...);
}

}

void MicProcessor::process_render(const Block& played, const AudioSettings& settings) {
  follow(settings);
  if (settings.echo_cancellation) canceller_->process_render(played);
}

float MicProcessor::process_capture(Block& block, const AudioSettings& settings) {
  follow(settings);
  if (canceller_) canceller_->process_capture(block);
  const float gain_db = auto_gain_ ? auto_gain_->process(block) : 0;
  if (suppressor_) suppressor_->process(block);
  amplify(block, settings.input_gain);
  return gain_db;
}

// Pushes the old sound out by silence, so that the stages keep what they have learnt of echo and noise.
void MicProcessor::forget_sound() {
  constexpr int BLOCKS = 2;  // the noise suppressor looks back 36 ms
  // Two blocks are 40 ms, which covers those 36. Automatic gain is left out, as silence would pull
  // its noise floor down.
  for (int i = 0; i < BLOCKS; ++i) {
    Block heard{}, cleaned{};
    if (canceller_) canceller_->process_capture(heard);
    if (suppressor_) suppressor_->process(cleaned);
  }
}

void MicProcessor::follow(const AudioSettings& settings) {
  const EchoCanceller::Stages stages{.echo = settings.echo_cancellation, .hiss = settings.voice_isolation};
  // A canceller's stages are fixed when it is made, so another set needs a new one.
  if (canceller_ && canceller_->stages != stages) canceller_.reset();
  keep_while(stages.echo || stages.hiss, canceller_, stages);
  keep_while(settings.automatic_gain_control, auto_gain_);
  keep_while(settings.voice_isolation, suppressor_);
}

}
