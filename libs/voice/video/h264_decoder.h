#pragma once

#include <functional>
#include <memory>
#include <string_view>

#include "base/result.h"
#include "voice/video/rgba.h"

namespace voice::video {

// OpenH264, or the graphics hardware. Made, used and ended by one thread.
class H264Decoder {
 public:
  using PictureSink = std::function<Result<void>(const DecodedPicture&)>;  // the picture is valid during the call

  virtual ~H264Decoder() = default;

  // One whole frame. The sink gets every picture that is ready, and its failure is returned.
  virtual Result<void> decode(std::string_view annex_b, const PictureSink&) = 0;
};

std::unique_ptr<H264Decoder> open_software_decoder();  // null: the library refuses

// Null: switched off, or there is none. Called on a decode thread, where it may wait.
using OpenHardwareDecoder = std::function<std::unique_ptr<H264Decoder>()>;

}
