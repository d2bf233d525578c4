#pragma once

#include <cstdint>
#include <memory>
#include <optional>

#include "voice/session/track.h"
#include "voice/video/frame.h"
#include "voice/video/h264_decoder.h"
#include "voice/video/picture_slot.h"
#include "voice/video/reference_room.h"

namespace voice::video {

struct DecoderSetup {
  OpenDecoder open_hardware;  // empty: software alone
  OpenDecoder open_software;
  bool has_thread = true;                 // false, for a made clock: a frame is decoded as it is submitted
  std::shared_ptr<ReferenceRoom> room{};  // shared with others
};

// Turns one sender's frames into pictures in a slot, on a thread of its own. Ending it waits for no more
// than the frame under way.
class Decoder {
 public:
  Decoder(std::shared_ptr<PictureSlot>, DecoderSetup);
  ~Decoder();

  bool submit(Frame, Time);  // false: 16 frames or 16 MiB wait already

  uint64_t pictures() const;
  Time::duration latency() const;               // the longest that a frame has taken of late
  std::optional<UserId> take_key_frame_wish();  // the user whose frame could not be decoded

 private:
  struct State;
  std::unique_ptr<State> state_;
};

}
