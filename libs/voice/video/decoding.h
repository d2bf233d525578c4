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
  Decoding(PictureSlot& slot, OpenDecoder open_hardware, OpenDecoder open_software,
           std::shared_ptr<ReferenceRoom> room = {}, std::stop_token ending = {})
      : slot_(slot),
        open_hardware_(std::move(open_hardware)),
        open_software_(std::move(open_software)),
        room_(std::move(room)),
        ending_(std::move(ending)) {}
  ~Decoding();

  bool decode(const Frame&, Backlog, Time);  // false: from now on, nothing but a key frame helps

 private:
  bool has_room_for(const Frame&);
  bool try_decoders(const Frame&, bool shows, Time);
  void choose_decoder(bool is_key, Time);
  Result<void> deliver_picture(const DecodedPicture&, bool shows, Time);

  PictureSlot& slot_;
  const OpenDecoder open_hardware_, open_software_;
  const std::shared_ptr<ReferenceRoom> room_;
  const std::stop_token ending_;
  uint64_t kept_pixels_ = 0;  // of all reference frames
  std::unique_ptr<H264Decoder> decoder_;
  Backend backend_ = Backend::None;
  bool has_delivered_ = false;      // this decoder
  int frames_without_picture_ = 0;  // of this decoder
  bool awaits_key_frame_ = false;
  Time next_hardware_try_at_, last_shown_at_;
};

}
