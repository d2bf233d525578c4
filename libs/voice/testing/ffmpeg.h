#pragma once

#include <string>
#include <string_view>

#include "base/result.h"

namespace voice::testing {

// Another's word on H.264: what `ffmpeg FROM -i INPUT TO` writes. Any complaint of its is a failure.
Result<std::string> ffmpeg(std::string_view from, std::string_view input, std::string_view to);

}
