/*
 * Sends blocks of sound as RTP packets and keeps the state of the announcement around them. A
 * block passes through announce, the encoder and send_encoded; a block without sound goes to
 * send_nothing, which pays off the owed silences and then only moves the timestamp. Either way the
 * caller makes one call for each 20 ms, or the timestamps lose step with time.
 */
#include "voice/audio/sound_sender.h"

#include <random>

#include "voice/signaling/messages.h"

namespace voice::audio {
namespace {

using signaling::refusal;

constexpr uint8_t NOT_SPEAKING = 0, SPEAKING = 1, SHARING_SOUND = 2;
constexpr int CLOSING_SILENCES = 5;  // without them the others' decoders take the end of a sound for loss

}

SoundSender::SoundSender(Role role)
    : role_(role),
      encoder_(role == Role::Call ? Encoder::for_voice() : Encoder::for_stream()),
      sequence_(uint16_t(std::random_device{}())),
      timestamp_(role == Role::Call ? std::random_device{}() : 0) {}

Result<void> SoundSender::set_bitrate(uint32_t bitrate) {
  // The constructor cannot fail, so a missing encoder is reported here. The sending methods use
  // encoder_ unchecked.
  if (!encoder_) return std::unexpected(encoder_.error());
  if (std::exchange(bitrate_, bitrate) == bitrate || encoder_->set_bitrate(bitrate)) return {};
  return refusal("Opus bitrate configuration failed");
}

void SoundSender::send_nothing(Line& line) {
  // After a sound, five calls send silence and the fifth also withdraws the announcement. From the
  // sixth on, only time passes.
  if (silences_owed_ == 0) return skip();
  send_packet(line, std::string(SILENCE_PACKET));
  if (--silences_owed_ > 0) return;
  line.say_speaking(NOT_SPEAKING);
  is_announced_ = false;
}

Result<void> SoundSender::announce(Line& line) {
  // The encoder would build on the last moment before the pause, which muting may have cut off. The others' decoders
  // have heard silence since, and would hardly play the first word.
  const bool was_silent = !is_announced_ || silences_owed_ < CLOSING_SILENCES;
  if (was_silent && !encoder_->reset())
    return refusal(role_, {"Opus encoder reset failed", "Stream audio encoder reset failed"});
  if (std::exchange(is_announced_, true)) return {};
  line.say_speaking(role_ == Role::Stream ? SHARING_SOUND : SPEAKING);
  return {};
}

Result<void> SoundSender::send_encoded(Line& line, const std::optional<std::string>& packet) {
  if (!packet) return refusal(role_, {"Opus encoding failed", "Stream audio encoding failed"});
  auto encrypted = line.encrypt(Media::Audio, *packet);
  if (!encrypted) return std::unexpected(encrypted.error());
  send_packet(line, std::move(*encrypted));
  // Refilled by each packet of sound, so the countdown starts at the last one.
  silences_owed_ = CLOSING_SILENCES;
  return {};
}

void SoundSender::send_packet(Line& line, std::string payload) {
  constexpr signaling::Wording FAILED{"Voice UDP send failed", "Stream audio UDP send failed"};
  line.send({.type = RTP_OPUS,
             .is_stream_sound = role_ == Role::Stream,
             .sequence = sequence_++,
             .timestamp = timestamp_,
             .ssrc = line.own().audio,
             .payload = std::move(payload)},
            FAILED.of(role_));
  // Time moves on in pauses too, while sequence_ counts only packets sent. After three skipped
  // blocks the next packet is one number and 4 * 960 samples further, which tells a pause from a
  // loss. Both wrap around.
  timestamp_ += BLOCK_SAMPLES;
}

}
