#pragma once

#include <string_view>

#include "voice/e2ee/codec.h"
#include "voice/e2ee/frame.h"

// Which bytes of a frame packetisers and routers must be able to read.
namespace voice::e2ee {

// Start codes become long ones, and AV1 loses what its packetiser would drop. False: the frame can't be sent.
bool split_frame(Codec, std::string_view frame, SplitFrame&);

// False when encryption happened to make a start code, at which the packetiser would cut.
bool is_encrypted_frame_valid(Codec, const SplitFrame&, std::string_view encrypted_frame);

}
