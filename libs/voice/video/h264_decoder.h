#pragma once

#include <functional>
#include <memory>
#include <stop_token>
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

// Null: switched off, or there is none. Called on a decode thread, where it may wait. If the decoder is another
// process, nobody waits for it any longer once the token asks to stop.
using OpenDecoder = std::function<std::unique_ptr<H264Decoder>(std::stop_token)>;

// OpenH264 in this process. Others choose what it reads, so only a process that can do nothing else may open it.
std::unique_ptr<H264Decoder> open_software_decoder(std::stop_token = {});

}
