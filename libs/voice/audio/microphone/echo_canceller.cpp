#include "voice/audio/microphone/echo_canceller.h"

// Debian 12 has version 0 of the library, Debian 13 version 1.
#if __has_include(<webrtc/modules/audio_processing/include/audio_processing.h>)
#include <webrtc/modules/audio_processing/include/audio_processing.h>
#define IS_VERSION_0 1
#else
#include <memory>

// In C++23 that header needs to delete these two before it has defined them.
namespace webrtc {
class CustomProcessing;
class CustomAudioAnalyzer;
}
template <> struct std::default_delete<webrtc::CustomProcessing> {
  void operator()(webrtc::CustomProcessing*) const;
};
template <> struct std::default_delete<webrtc::CustomAudioAnalyzer> {
  void operator()(webrtc::CustomAudioAnalyzer*) const;
};
#include <modules/audio_processing/include/audio_processing.h>
#define IS_VERSION_0 0
#endif

namespace voice::audio {
namespace {

constexpr size_t FRAME_SAMPLES = 480;
constexpr int USUAL_DELAY_MS =
    30;  // from handing sound to the speaker until it is heard; the library finds the true one

const webrtc::StreamConfig MONO(SAMPLE_RATE, 1);

#if IS_VERSION_0

webrtc::AudioProcessing* make_processing(EchoCanceller::Stages stages) {
  webrtc::Config config;  // owns what it is given
  config.Set(new webrtc::ExtendedFilter(true));
  config.Set(new webrtc::DelayAgnostic(true));
  auto* processing = webrtc::AudioProcessing::Create(config);
  processing->high_pass_filter()->Enable(true);
  processing->echo_cancellation()->Enable(stages.echo);
  processing->noise_suppression()->Enable(stages.hiss);
  return processing;
}

void release(webrtc::AudioProcessing* processing) {
  delete processing;
}

#else

webrtc::AudioProcessing* make_processing(EchoCanceller::Stages stages) {
  auto* processing = webrtc::AudioProcessingBuilder().Create();
  processing->AddRef();
  webrtc::AudioProcessing::Config config;
  config.high_pass_filter.enabled = true;
  config.echo_canceller.enabled = stages.echo;
  config.noise_suppression.enabled = stages.hiss;
  processing->ApplyConfig(config);
  return processing;
}

void release(webrtc::AudioProcessing* processing) {
  processing->Release();
}

#endif

}

EchoCanceller::EchoCanceller(Stages stages) : stages(stages), processing_(make_processing(stages)) {
  processing_->Initialize({{MONO, MONO, MONO, MONO}});
}

void EchoCanceller::Release::operator()(webrtc::AudioProcessing* processing) const {
  release(processing);
}

EchoCanceller::~EchoCanceller() = default;

// Both calls of the library fail only for another format than the one above.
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
