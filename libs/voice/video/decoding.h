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

// What the decode thread does with a frame: decodes it by the graphics hardware or, if that fails, by OpenH264, and
// puts the picture into the slot as RGBA.
class Decoding {
 public:
  struct Backlog {
    Time::duration waited{};  // this frame, in the queue
    bool has_more = false;
  };

  // Without a ReferenceRoom, only the video's own size is limited.
  Decoding(PictureSlot& slot, OpenHardwareDecoder open, std::shared_ptr<ReferenceRoom> room = {})
      : slot_(slot), open_hardware_(std::move(open)), room_(std::move(room)) {}
  ~Decoding();

  bool decode(const Frame&, Backlog, Time);  // false: from now on, nothing but a key frame helps

 private:
  bool has_room_for(const Frame&);
  bool try_decoders(const Frame&, bool shows, Time);
  void drop_decoder();
  void choose_decoder(bool is_key, Time);
  Result<void> deliver_picture(const DecodedPicture&, bool shows, Time);

  PictureSlot& slot_;
  const OpenHardwareDecoder open_hardware_;
  const std::shared_ptr<ReferenceRoom> room_;
  uint64_t kept_pixels_ = 0;  // of all reference frames
  std::unique_ptr<H264Decoder> decoder_;
  Backend backend_ = Backend::None;
  bool has_delivered_ = false;      // this decoder
  int frames_without_picture_ = 0;  // of this decoder
  bool awaits_key_frame_ = false;
  Time next_hardware_try_at_, last_shown_at_;
};

}
