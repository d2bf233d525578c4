#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

namespace discord::testing {

struct MediaSize {
  uint32_t width = 0, height = 0;
};

// The size that the service finds in an uploaded PNG, GIF, JPEG or MP4.
std::optional<MediaSize> media_size(std::string_view file);

}
