#pragma once

#include <string>
#include <string_view>

#include "base/result.h"

namespace voice::testing {

// An independent check of H.264: returns what `ffmpeg FROM -i INPUT TO` writes. If ffmpeg complains, that is a failure.
Result<std::string> ffmpeg(std::string_view from, std::string_view input, std::string_view to);

}
