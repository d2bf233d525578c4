#pragma once

#include <memory>
#include <stop_token>

#include "voice/video/h264_decoder.h"

// Decoding other people's video in a call. Each of them has a decoder process of their own (apps/decoder/call_video.h).
// If it ends or hangs, the call goes on, and their video with the next key frame.
namespace decoding {

std::unique_ptr<voice::video::H264Decoder> open_call_video(std::stop_token);

}
