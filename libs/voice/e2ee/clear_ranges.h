#pragma once

#include <string_view>

#include "voice/e2ee/codec.h"
#include "voice/e2ee/frame.h"

// Finds the bytes of a frame that packetisers and routers must be able to read.
namespace voice::e2ee {

// Also makes all start codes long ones, and removes from AV1 what its packetiser would drop. False: the frame can't be
// sent.
bool split_frame(Codec, std::string_view frame, SplitFrame&);

// False when encryption happened to make a start code, at which the packetiser would cut.
bool is_encrypted_frame_valid(Codec, const SplitFrame&, std::string_view encrypted_frame);

}
