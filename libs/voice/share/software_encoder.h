#pragma once

#include <cstdint>
#include <memory>
#include <span>

#include "base/result.h"
#include "voice/video/source.h"

class ISVCEncoder;

namespace voice::share {

// OpenH264 at one size and rate; another rate needs another encoder.
class SoftwareEncoder {
 public:
  static Result<SoftwareEncoder> open(const VideoFormat&, uint32_t bitrate);  // of even width and height

  // The planes lie one after the other, without padding. The timestamp is left to the caller. No bytes: the picture was
  // skipped to keep the rate.
  Result<video::EncodedFrame> encode(std::span<const uint8_t> i420, bool wants_key_frame);

 private:
  SoftwareEncoder(ISVCEncoder*, const VideoFormat&);

  std::unique_ptr<ISVCEncoder, void (*)(ISVCEncoder*)> library_;
  int width_, height_;
};

}
