#pragma once

#include <optional>
#include <string_view>

#include "voice/call/engine.h"

namespace voice::audio {

// The first 30 s of a file in mono or stereo, as soundboards have them. None: it is something else, or broken.
std::optional<Sound> read_ogg_opus(std::string_view file);

}
