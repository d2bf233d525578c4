#pragma once

#include "voice/audio/opus.h"
#include "voice/session/track.h"

namespace voice::audio {

// Sends the user's voice, or the sound of their stream, as packets. Before each stretch of sound it tells the server
// that one begins, and after it sends packets of silence.
class SoundSender {
 public:
  explicit SoundSender(Role);

  Result<void> set_bitrate(uint32_t);  // call this first: it fails if there is no encoder

  // Each of these covers 20 ms.
  Result<void> send(Line& line, const auto& block) {
    if (const auto announced = announce(line); !announced) return announced;
    return send_encoded(line, encoder_->encode(block));
  }
  void send_nothing(Line&);
  void skip() { timestamp_ += BLOCK_SAMPLES; }  // not even silence can be sent now

  void forget_announcement() { is_announced_ = false; }  // the server may have forgotten it

 private:
  Result<void> announce(Line&);
  Result<void> send_encoded(Line&, const std::optional<std::string>& packet);
  void send_packet(Line&, std::string payload);

  const Role role_;
  Result<Encoder> encoder_;
  uint32_t bitrate_ = 0;  // set last
  uint16_t sequence_;
  uint32_t timestamp_;
  bool is_announced_ = false;
  int silences_owed_ = 0;
};

}
