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

// The address of an attachment is signed for a day. Addresses that come with messages are fresh. For an expired one,
// out of a text or kept for long, ask the service for a new one (routes::refresh_attachments).
bool has_expired(std::string_view address);

std::string spoiler_preview_url(std::string_view address);  // 24 × 24: enough to be blurred

}
