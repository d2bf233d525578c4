#include "voice/audio/microphone/echo_canceller.h"

#include <webrtc/modules/audio_processing/include/audio_processing.h>

namespace voice::audio {
namespace {

constexpr size_t FRAME_SAMPLES = 480;
constexpr int USUAL_DELAY_MS =
    30;  // from handing sound to the speaker until it is heard; the library finds the true one

const webrtc::StreamConfig MONO(SAMPLE_RATE, 1);

}

EchoCanceller::EchoCanceller(Stages stages) : stages(stages) {
  webrtc::Config config;  // owns what it is given
  config.Set(new webrtc::ExtendedFilter(true));
  config.Set(new webrtc::DelayAgnostic(true));
  processing_.reset(webrtc::AudioProcessing::Create(config));
  processing_->Initialize({{MONO, MONO, MONO, MONO}});
  processing_->high_pass_filter()->Enable(true);
  processing_->echo_cancellation()->Enable(stages.echo);
  processing_->noise_suppression()->Enable(stages.hiss);
}

EchoCanceller::~EchoCanceller() = default;

// Both paths fail only for another format than the one above.
void EchoCanceller::process_render(Block played) {
  for (float* frame : {played.data(), played.data() + FRAME_SAMPLES})
    processing_->ProcessReverseStream(&frame, MONO, MONO, &frame);
}

void EchoCanceller::process_capture(Block& block) {
  for (float* frame : {block.data(), block.data() + FRAME_SAMPLES}) {
    processing_->set_stream_delay_ms(USUAL_DELAY_MS);
    processing_->ProcessStream(&frame, MONO, MONO, &frame);
  }
}

}
