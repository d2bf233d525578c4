#pragma once

#include <cstdint>
#include <memory>

#include "voice/share/encoder.h"
#include "voice/video/h264_decoder.h"

// H.264 on the graphics card, through libavcodec. `card` is a render node; null: it can't.
namespace voice::share {

struct VaapiModule {
  std::unique_ptr<HardwareEncoder> (*open_encoder)(const char* card, const VideoFormat&, uint32_t bitrate);
  std::unique_ptr<video::H264Decoder> (*open_decoder)(const char* card);
};

// For the module alone: calling these links libavcodec, which takes 30 ms to load.
namespace vaapi {
std::unique_ptr<HardwareEncoder> open_encoder(const char* card, const VideoFormat&, uint32_t bitrate);
std::unique_ptr<video::H264Decoder> open_decoder(const char* card);
}

}
