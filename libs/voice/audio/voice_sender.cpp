/*
 * Turns 20 ms blocks into Opus packets and keeps the speaking announcement in step with them.
 * send() announces speech before its first packet and leaves five silences owed; send_nothing()
 * pays off one per call and withdraws the announcement after the last. The timestamp also moves
 * through skipped blocks, while the sequence number counts packets alone, so a pause doesn't look
 * like loss.
 */
#include "voice/audio/voice_sender.h"

#include <random>

namespace voice::audio {
namespace {

constexpr uint8_t SPEAKING = 1, NOT_SPEAKING = 0;
constexpr int CLOSING_SILENCES = 5;  // without them the others' decoders take the end of speech for loss

}

VoiceSender::VoiceSender() : sequence_(uint16_t(std::random_device{}())), timestamp_(std::random_device{}()) {}

Result<void> VoiceSender::set_bitrate(uint32_t bitrate) {
  if (!encoder_) return std::unexpected(encoder_.error());
  // An unchanged bitrate returns before the encoder is touched, which makes it cheap to call this
  // on every tick.
  if (std::exchange(bitrate_, bitrate) == bitrate || encoder_->set_bitrate(bitrate)) return {};
  return std::unexpected(base::Error{"Opus bitrate configuration failed"});
}

Result<void> VoiceSender::send(Line& line, const Block& block) {
  if (!std::exchange(is_announced_, true)) line.say_speaking(SPEAKING);
  const auto packet = encoder_->encode(block);
  if (!packet) return std::unexpected(base::Error{"Opus encoding failed"});
  auto encrypted = line.encrypt(Media::Audio, *packet);
  if (!encrypted) return std::unexpected(encrypted.error());
  send_packet(line, std::move(*encrypted));
  silences_owed_ = CLOSING_SILENCES;
  return {};
}

void VoiceSender::send_nothing(Line& line) {
  if (silences_owed_ == 0) return skip();
  send_packet(line, std::string(SILENCE_PACKET));
  if (--silences_owed_ > 0) return;
  line.say_speaking(NOT_SPEAKING);
  is_announced_ = false;
}

void VoiceSender::send_packet(Line& line, std::string payload) {
  line.send({.type = RTP_OPUS,
             .sequence = sequence_++,
             .timestamp = timestamp_,
             .ssrc = line.own().audio,
             .payload = std::move(payload)},
            "Voice UDP send failed");
  timestamp_ += BLOCK_SAMPLES;
}

}
