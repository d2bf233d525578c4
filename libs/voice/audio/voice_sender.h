#pragma once

#include "voice/audio/opus.h"
#include "voice/session/track.h"

namespace voice::audio {

// The user's voice as packets, with what the server wants to hear before and after each stretch of speech.
class VoiceSender {
 public:
  VoiceSender();

  Result<void> set_bitrate(uint32_t);  // before the rest: it also tells when there is no encoder

  // Each stands for 20 ms.
  Result<void> send(Line&, const Block&);
  void send_nothing(Line&);
  void skip() { timestamp_ += BLOCK_SAMPLES; }  // not even silence can be sent now

  void forget_announcement() { is_announced_ = false; }  // as the server may have

 private:
  void send_packet(Line&, std::string payload);

  Result<Encoder> encoder_ = Encoder::for_voice();
  uint32_t bitrate_ = Encoder::VOICE_BITRATE;
  uint16_t sequence_;
  uint32_t timestamp_;
  bool is_announced_ = false;
  int silences_owed_ = 0;
};

}
