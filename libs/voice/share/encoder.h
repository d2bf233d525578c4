#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "base/result.h"
#include "voice/share/frame.h"
#include "voice/share/software_encoder.h"

namespace voice::share {

// The graphics hardware at one size and rate, one picture at a time.
class HardwareEncoder {
 public:
  virtual ~HardwareEncoder() = default;
  virtual Result<std::string> encode(std::span<const uint8_t> nv12, bool wants_key_frame) = 0;
};

// Null: switched off, or there is none.
using OpenHardwareEncoder = std::function<std::unique_ptr<HardwareEncoder>(const VideoFormat&, uint32_t bitrate)>;

// The graphics hardware until it fails once, then OpenH264.
class ScreenEncoder {
 public:
  ScreenEncoder(const VideoFormat& format, OpenHardwareEncoder open)
      : format_(format), open_hardware_(std::move(open)) {}

  // A new rate costs a key frame, so small changes are ignored. No bytes: the picture was skipped, and the wish for a
  // key frame holds for the next picture. The timestamp is left to the caller.
  Result<video::EncodedFrame> encode(const CapturedFrame&, uint32_t bitrate, bool wants_key_frame);

  video::Backend back_end() const { return hardware_ ? video::Backend::Hardware : video::Backend::OpenH264; }

 private:
  void apply_bitrate(uint32_t);
  std::optional<video::EncodedFrame> encode_in_hardware(const CapturedFrame&);
  Result<video::EncodedFrame> encode_in_software(const CapturedFrame&);

  const VideoFormat format_;
  OpenHardwareEncoder open_hardware_;
  std::unique_ptr<HardwareEncoder> hardware_;
  std::optional<SoftwareEncoder> software_;
  std::vector<uint8_t> yuv_ = std::vector<uint8_t>(size_t{format_.width} * format_.height * 3 / 2);
  uint32_t bitrate_ = 0;
  bool owes_key_frame_ = true;
};

}
