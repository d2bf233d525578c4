#pragma once

#include "media/decoding/wire.h"

// Decodes the video of one person in a call, frame by frame, until the client has had enough of it
// (media/decoding/call_video.h).
void serve_call_video(decoding::Wire&);
