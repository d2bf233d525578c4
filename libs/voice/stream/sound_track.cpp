#include "voice/stream/sound_track.h"

#include <random>

namespace voice {
namespace {

using namespace std::chrono_literals;

constexpr uint8_t SHARING_SOUND = 2;
constexpr auto LONGEST_GAP = 100ms;

}

SoundTrack::SoundTrack(std::unique_ptr<SoundCapture> capture)
    : capture_(std::move(capture)), sequence_(uint16_t(std::random_device{}())) {}

void SoundTrack::flow(Line&, Flow flow, Time now) {
  flows_ = flow == Flow::Flowing;
  capture_->set_heard(flows_);
  last_tick_ = now;
  pause();
}

void SoundTrack::tick(Line& line, Time now) {
  if (!encoder_) return line.end(encoder_.error().text);
  if (now - std::exchange(last_tick_, now) >= LONGEST_GAP || !flows_) return pause();
  if (const auto block = capture_->take())
    if (const auto sent = send(line, *block); !sent) line.end(sent.error().text);
}

void SoundTrack::pause() {
  capture_->clear();
  is_announced_ = false;
}

Result<void> SoundTrack::send(Line& line, const StereoBlock& block) {
  if (!std::exchange(is_announced_, true)) {
    if (!encoder_->reset()) return std::unexpected(base::Error{"Stream audio encoder reset failed"});
    line.say_speaking(SHARING_SOUND);
  }
  const auto packet = encoder_->encode(block);
  if (!packet) return std::unexpected(base::Error{"Stream audio encoding failed"});
  auto encrypted = line.encrypt(Media::Audio, *packet);
  if (!encrypted) return std::unexpected(encrypted.error());
  line.send({.type = RTP_OPUS,
             .is_stream_sound = true,
             .sequence = sequence_++,
             .timestamp = timestamp_,
             .ssrc = line.own().audio,
             .payload = std::move(*encrypted)},
            "Stream audio UDP send failed");
  timestamp_ += BLOCK_SAMPLES;
  return {};
}

}
