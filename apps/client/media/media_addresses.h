#pragma once

#include <string>
#include <string_view>

#include "toolkit/types.h"

namespace discord::model {
struct EmbedMedia;
}

namespace media {

// Asks the service's media hosts for the size that will be drawn (in points), unless the file is no larger than that.
std::string proxy_image_url(const discord::model::EmbedMedia&, toolkit::Vec2 drawn, float pixels_per_point);

std::string spoiler_preview_url(std::string_view address);  // 24 × 24: enough to be blurred

}
